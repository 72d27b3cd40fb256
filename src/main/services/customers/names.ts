/** People call themselves what they like: neither a page of letters nor text that runs backwards. */
export const readableName = (name: string): string =>
  /^.{0,60}/su.exec(name.replace(/[\p{Control}\p{Bidi_Control}]/gu, '').trim())![0];
