import { messageOf } from './values';

/** Errors about notes into which the program cannot write. They can still be moved. */
export const NOT_UTF8 = 'The file is not UTF-8 text';
export const FOREIGN_PROPERTIES =
  'The properties of this note are written in a form that cannot be changed here';

export const isUnwritable = (error: unknown): boolean =>
  [NOT_UTF8, FOREIGN_PROPERTIES].some((text) => messageOf(error).includes(text));
