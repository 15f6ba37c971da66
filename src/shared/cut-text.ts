/**
 * Truncates a text to its first or last characters, counted as `length` does. A cut can split the surrogate pair of an
 * emoji; the remaining half is dropped, because some endpoints refuse a text that holds one.
 */
export const startOf = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');

export const endOf = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(text.length - length).replace(/^[\uDC00-\uDFFF]/, '');

/** Truncates a text and marks the cut with an ellipsis. */
export const shorten = (text: string, length: number, sign = '...'): string =>
  text.length > length ? `${startOf(text, length)}${sign}` : text;

const LONG_MESSAGE = 4000;

/** Cuts the middle out of a long text for a model: what matters most often stands at its end. */
export const leaveOutMiddle = (text: string, length = LONG_MESSAGE): string => {
  const cut = text.length - length;
  return cut > 0
    ? `${startOf(text, length / 2)}... [${cut} chars truncated] ...${endOf(text, length / 2)}`
    : text;
};

/** Of a conversation's last message, which its summary holds. */
export const PREVIEW_LENGTH = 80;
