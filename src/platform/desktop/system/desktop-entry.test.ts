/*
 * Writes an entry and reads the file back, to check how its command lines are escaped and end.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { writeDesktopEntry } from './desktop-entry';

test('a program in a folder of any name gets its entry', () => {
  const command = ['/opt/node', String.raw`/home/a/100% "$mine" \ yours/start.mjs`];
  writeDesktopEntry({ id: 'notes', name: 'My Notes', icon: '/icon.png', command, quitArgument: '--quit' });
  const written = readFileSync(join(homedir(), '.local/share/applications/notes.desktop'), 'utf8');
  // Escaping happens twice: a quote becomes \" within the argument, then \\" in the file, so one
  // backslash ends as four.
  expect(written.match(/^Exec=(.*)$/m)?.[1]).toBe(
    String.raw`"/opt/node" "/home/a/100%% \\"\\$mine\\" \\\\ yours/start.mjs"`,
  );
  expect(written).toMatch(/^\[Desktop Action quit\]\nName=Quit\n.*\nExec=.* "--quit"$/m);
});
