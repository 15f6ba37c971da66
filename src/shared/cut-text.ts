/**
 * The beginning and the end of a text. Lengths count as `length` does, so that a cut can fall into the middle of an
 * emoji; the half that would remain is dropped, since a text that holds one is refused by some endpoints.
 */
export const startOf = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');

export const endOf = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(text.length - length).replace(/^[\uDC00-\uDFFF]/, '');

/** The beginning of a text, and a sign when there is more of it. */
export const shorten = (text: string, length: number, sign = '...'): string =>
  text.length > length ? `${startOf(text, length)}${sign}` : text;
