import { closeSync, openSync, readFileSync, writeSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/**
 * Passphrase for the settings, from the environment variable MARIGROVE_SETTINGS_KEY. It is removed at once, because child
 * processes inherit it. "-" stands for standard input, through which `npm start` passes it on: other programs can read
 * the environment with which a process was started.
 */
const { MARIGROVE_SETTINGS_KEY: given } = process.env;
delete process.env.MARIGROVE_SETTINGS_KEY;
if (given && given !== '-') tryTo(() => overwriteInEnviron(`MARIGROVE_SETTINGS_KEY=${given}`));
export const settingsPhrase = given === '-' ? readFileSync(0, 'utf8') : given;

/** Linux only: /proc/PID/environ shows this memory to other programs, and removing a variable leaves it as it was. */
function overwriteInEnviron(text: string): void {
  const offset = readFileSync('/proc/self/environ').indexOf(text);
  const status = readFileSync('/proc/self/stat', 'latin1');
  const fieldsAfterName = status.slice(status.lastIndexOf(')') + 2).split(' ');
  const startOfEnviron = Number(fieldsAfterName[47]);
  if (offset < 0 || !startOfEnviron) return;
  const memory = openSync('/proc/self/mem', 'r+');
  try {
    writeSync(memory, Buffer.alloc(Buffer.byteLength(text)), 0, null, startOfEnviron + offset);
  } finally {
    closeSync(memory);
  }
}
