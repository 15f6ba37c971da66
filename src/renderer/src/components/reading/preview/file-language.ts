const EXTENSIONS: Record<string, string> = {
  python: 'py ipynb',
  javascript: 'js jsx mjs cjs',
  typescript: 'ts tsx cts mts',
  html: 'html htm',
  css: 'css',
  scss: 'scss',
  sass: 'sass',
  less: 'less',
  json: 'json json5',
  yaml: 'yaml yml',
  toml: 'toml',
  ini: 'ini',
  xml: 'xml',
  csv: 'csv',
  rust: 'rs',
  go: 'go',
  c: 'c',
  cpp: 'cpp cc cxx h hpp',
  csharp: 'cs',
  java: 'java',
  kotlin: 'kt kts',
  swift: 'swift',
  bash: 'sh bash zsh',
  bat: 'bat cmd',
  powershell: 'ps1',
  dockerfile: 'dockerfile',
  makefile: 'makefile',
  sql: 'sql',
};

/** Language for the syntax highlighting by file extension. */
export const extensionMap: ReadonlyMap<string, string> = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension): [string, string] => [extension, language]),
  ),
);

/** What follows the last dot, in lower case; a path without one is all extension, as "Makefile". */
const getExtension = (path: string): string => path.slice(path.lastIndexOf('.') + 1).toLowerCase();

export const isMarkdownPath = (path: string): boolean =>
  ['md', 'markdown', 'mdx'].includes(getExtension(path));

export const getFileLanguage = (path: string): string => extensionMap.get(getExtension(path)) ?? 'text';

/** Wraps code in a fence that is longer than any run of backticks in the code. */
export function wrapInCodeFence(code: string, language: string): string {
  const longest = code.match(/`+/g)?.reduce((most, { length }) => Math.max(most, length), 0) ?? 0;
  const fence = '`'.repeat(Math.max(3, longest + 1));
  return `${fence}${language}\n${code}\n${fence}`;
}
