import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds package.json, wherever the command was called from. */
export const root = fileURLToPath(new URL('..', import.meta.url));

export const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'));

/** The command line of an installed package's program, run by this very Node: no shell, no ".cmd" on Windows. */
export function tool(name, ...args) {
  const folder = join(root, 'node_modules', name);
  const [program] = Object.values(readJson(join(folder, 'package.json')).bin);
  return [process.execPath, join(folder, program), ...args];
}
