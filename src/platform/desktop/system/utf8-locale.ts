/**
 * For programs that show or take file names: with any other character set the folder dialogs write "?" for letters that it
 * lacks, and the browser ends when such a file is pasted.
 */
export function utf8Locale(): { LC_ALL?: string } {
  const { LC_ALL, LC_CTYPE, LANG } = process.env;
  return /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '') ? {} : { LC_ALL: 'C.UTF-8' };
}
