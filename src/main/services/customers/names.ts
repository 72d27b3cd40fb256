/**
 * Makes a name that a customer has chosen safe to show. It is cut after 60 characters, and control characters are
 * removed, because some of them would reverse the direction of the text around the name.
 */
export const readableName = (name: string): string =>
  /^.{0,60}/su.exec(name.replace(/[\p{Control}\p{Bidi_Control}]/gu, '').trim())![0];
