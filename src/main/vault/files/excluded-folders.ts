/** Folders that searches skip: they belong to tools and builds, and hold no notes. */
export const EXCLUDED_DIR_NAMES: ReadonlySet<string> = new Set([
  '.marigrove',
  '.obsidian',
  '.git',
  '.svn',
  '.hg',
  'node_modules',
  '.next',
  '.turbo',
  'dist',
  'build',
]);
