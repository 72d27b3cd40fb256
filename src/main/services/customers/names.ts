/**
 * Shortens a customer's name to 60 characters. Removes control characters, because some reverse the direction of the
 * text around the name.
 */
export const readableName = (name: string): string =>
  /^.{0,60}/su.exec(name.replace(/[\p{Control}\p{Bidi_Control}]/gu, '').trim())![0];
