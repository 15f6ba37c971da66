/** Digits and small letters that tell things apart which were made in the same millisecond. No secret. */
export const randomLetters = (length: number): string =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('');
