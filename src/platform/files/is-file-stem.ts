/** Whether a text from outside can name a file, and nothing but a file, in a folder of ours. */
export const isFileStem = (name: string): boolean =>
  name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);
