const STRING = String.raw`'(?:[^']|'')*'`;
const COMPARISON = new RegExp(
  String.raw`((?:\w+\.)?\b(?:path|name|folder|folder_full|source|target|note))(\s*(?:=|==|<>|!=|(?:\bnot\s+)?\b(?:like|glob|in))\s*)(${STRING}|\(\s*${STRING}(?:\s*,\s*${STRING})*\s*\))`,
  'gi',
);

/**
 * Compares names whichever way they are written (Unicode normalization): macOS writes "é" in a file name as two characters
 * and a Korean syllable as up to three, people and models write one. Names without such letters are compared as they are.
 */
export const inEitherSpelling = (sql: string): string =>
  sql.replace(COMPARISON, (all, column: string, comparison: string, names: string) =>
    names.normalize('NFC') === names.normalize('NFD')
      ? all
      : `composed(${column})${comparison}${names.normalize()}`,
  );
