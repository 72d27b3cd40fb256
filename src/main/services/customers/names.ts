/**
 * A name from outside that can be shown safely: at most 60 characters, without control characters. Some of those would
 * turn the writing direction of the text around.
 */
export const readableName = (name: string): string =>
  /^.{0,60}/su.exec(name.replace(/[\p{Control}\p{Bidi_Control}]/gu, '').trim())![0];
