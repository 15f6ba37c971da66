import { stat } from 'node:fs/promises';
import { extname } from 'node:path';

import { truePath } from './true-path';

/** Kinds of files that the system runs when they are opened. Other scripts open in an editor. */
const PROGRAMS: Partial<Record<NodeJS.Platform, RegExp>> = {
  win32: /\.(jar|jse?|pyw?|url|vb)$/i,
  darwin: /\.(app|command|jar|pkg|terminal|tool|workflow)$/i,
  linux: /\.(appimage|desktop|jar|run)$/i,
};

/** Where Wine is installed, the other systems run these as well. */
const WINDOWS_PROGRAMS = /\.(appref-ms|bat|chm|cmd|com|cpl|exe|hta|lnk|ms[cip]|pif|reg|scr|vb[es]|ws[fh])$/i;

/**
 * Whether opening a file would run it. An agent can write such a file and offer it under any title, and a click on it
 * must not do what a shell command needs consent for.
 */
export async function runsAsProgram(path: string, platform = process.platform): Promise<boolean> {
  const target = await truePath(path);
  const name = platform === 'win32' ? target.replace(/[. ]+$/, '') : target; // Windows ignores dots at the end
  if (PROGRAMS[platform]?.test(name) || WINDOWS_PROGRAMS.test(name)) return true;
  if (platform === 'win32' || extname(target)) return false;
  const stats = await stat(target).catch(() => undefined);
  return stats?.isFile() === true && (stats.mode & 0o111) !== 0;
}
