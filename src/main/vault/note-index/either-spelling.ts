const STRING = String.raw`'(?:[^']|'')*'`;
const comparisonOf = (columns: string) =>
  new RegExp(
    String.raw`((?:\w+\.)?\b(?:${columns}))(\s*(?:=|==|<>|!=|(?:\bnot\s+)?\b(?:like|glob|in))\s*)(${STRING}|\(\s*${STRING}(?:\s*,\s*${STRING})*\s*\))`,
    'gi',
  );
const NAME_COMPARISON = comparisonOf('path|name|folder|folder_full|source|target|note|content');
const TAG_COMPARISON = comparisonOf('tag');

/**
 * Compares names whichever way they are written (Unicode normalization): macOS writes "é" in a file name as two characters
 * and a Korean syllable as up to three, people and models write one. Such a name may also be sought in the texts of notes. Names
 * without such letters are compared as they are.
 */
export const inEitherSpelling = (sql: string): string =>
  sql.replace(NAME_COMPARISON, (all, column: string, comparison: string, names: string) =>
    names.normalize('NFC') === names.normalize('NFD')
      ? all
      : `composed(${column})${comparison}${names.normalize()}`,
  );

/** Compares tags as people do, to whom "recipe", "Recipe" and "#recipe" are one. */
export const withAnyCaseOfTags = (sql: string): string =>
  sql.replace(
    TAG_COMPARISON,
    (_, column: string, comparison: string, tags: string) =>
      `${column} COLLATE NOCASE${comparison}${tags.replaceAll("'#", "'")}`,
  );
