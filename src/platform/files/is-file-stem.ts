/** Prevents path traversal: whether a text from outside is a plain file name without folders. */
export const isFileStem = (name: string): boolean =>
  name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);
