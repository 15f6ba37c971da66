import { readFileSync } from 'node:fs';

/**
 * Passphrase for the settings, from the environment variable MARIGROVE_SETTINGS_KEY. It is removed at once, because child
 * processes inherit it. "-" stands for standard input, through which `npm start` passes it on: other programs can read
 * the environment with which a process was started.
 */
const { MARIGROVE_SETTINGS_KEY: given } = process.env;
delete process.env.MARIGROVE_SETTINGS_KEY;
export const settingsPhrase = given === '-' ? readFileSync(0, 'utf8') : given;
