/** A random suffix that keeps ids of the same millisecond apart. Not cryptographically secure, so not for secrets. */
export const randomLetters = (length: number): string =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('');
