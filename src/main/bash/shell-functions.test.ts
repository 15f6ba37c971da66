/*
 * Runs commands with the shell functions in a real bash and compares the sorted lines they print
 * with the expected ones. The table of cases shares one vault that is made once, so its commands
 * only read. The test after it puts small scripts in place of `find` and `grep` to show which
 * arguments reach them. The last one goes through `executeBashCommand` and looks up process ids,
 * since there it matters what still runs after the command.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { executeBashCommand } from './execute-bash-command';
import { withShellFunctions } from './shell-functions';

/**
 * The files in `.marigrove` hold the same word as the notes, so a search that enters the folder
 * shows up as extra lines. The NUL byte makes `photo.png` binary for `grep`.
 */
const vault = makeVault({
  'a.md': 'Anna',
  'photo.png': 'Anna\0',
  'sub/two words.md': 'Anna',
  'sub/c.txt': 'Ben',
  '.marigrove/sessions/s.jsonl': 'Anna',
  '.marigrove/backups/a.md': 'Anna',
});

/**
 * Sorted, because `find` and `grep -r` promise no order. A command that ends with another exit
 * code than 0 throws here and fails its test.
 */
function linesOf(line: string, path = process.env.PATH): string[] {
  const { command, env } = withShellFunctions(line);
  const options = { cwd: vault, encoding: 'utf8', env: { ...process.env, PATH: path, ...env } } as const;
  return execFileSync('/bin/bash', ['-c', command], options).trim().split('\n').sort();
}

const NOTES = ['./a.md', './sub/two words.md'];
const OWN = '.marigrove/backups/a.md';

test.runIf(existsSync('/bin/bash')).each([
  [`find . -name '*.md'`, NOTES],
  [`find -name '*.md' -o -name '*.jsonl'`, NOTES],
  [`find "$PWD/sub" . -maxdepth 1 -name '*.md'`, ['./a.md', `${vault}/sub/two words.md`]],
  ['find -L . -type f -exec grep -l Anna {} +', ['./a.md', './photo.png', './sub/two words.md']],
  [`find . -mindepth 1 -maxdepth 1`, ['./a.md', './photo.png', './sub']],
  ['find . -type d', ['.', './sub']],
  [`cd sub && find . -type f -print0 | xargs -0 ls`, ['./c.txt', './two words.md']],
  [`find . -name '*.md' | grep -v '/\\.marigrove/'`, NOTES],
  [`find .marigrove -name '*.md'`, [OWN]],
  [`cd ./.mari* && find "$PWD" -name '*.md'`, [`${vault}/${OWN}`]],
  ['grep -rl Anna .', NOTES],
  ['grep -rl Anna . --exclude-dir=.git --exclude-dir=.marigrove', NOTES],
  ['grep -rl Anna . | grep -v .marigrove', NOTES],
  [`set -eu; IFS=,; grep -e Anna -r . --files-with-matches`, NOTES],
  [`grep -r --include='*.md' Anna`, ['a.md:Anna', 'sub/two words.md:Anna']],
  ['grep -rl Anna .marigrove/backups', [OWN]],
  ['grep -l Anna *.*', ['a.md', 'photo.png']],
  ['grep Anna < a.md && ! grep Ben a.md', ['Anna']],
])('%s', (command, lines) => expect(linesOf(command)).toEqual(lines));

test.runIf(existsSync('/bin/bash'))('a shell whose programs know other options', () => {
  const programs = makeVault({
    find: '#!/bin/sh\necho "$@"',
    grep: '#!/bin/sh\ncase $1 in --*) exit 2;; esac\necho "$@"',
  });
  for (const name of ['find', 'grep']) chmodSync(join(programs, name), 0o755);
  const others = '! -path */.marigrove ! -path */.marigrove/*';
  // `-f` takes "a" as its value, and `-size` is the first word that counts as a test, so the
  // exclusion lands right before it, after five words.
  expect(linesOf('find -Es -f a b -x -size +1 -d; find .', programs)).toEqual([
    `-Es -f a b -x ${others} -size +1 -d`,
    `. ${others}`,
  ]);
  // This `grep` exits with 2 for the trial call with `--exclude-dir=x`, not with 1 for "nothing
  // found", so the arguments pass unchanged.
  expect(linesOf('grep -rl a .', programs)).toEqual(['-rl a .']);
});

test.runIf(process.platform === 'linux')(
  'what is opened for the person outlasts the command, and what a server has opened outlasts the server',
  async () => {
    // Leaves a `sleep` running and notes its id. Only for "page" does the opener itself stay, as
    // the parent of that process.
    const opener = '#!/bin/sh\nsleep 60 &\necho $! > "$1.pid"\n[ "$1" != page ] || wait\n';
    const programs = makeVault({ 'xdg-open': opener });
    chmodSync(join(programs, 'xdg-open'), 0o755);
    const run = (command: string) =>
      executeBashCommand({ command: `PATH=${programs}:$PATH; cd ${programs}; ${command}`, timeout: 1 });
    const pidOf = (name: string) => Number(readFileSync(join(programs, `${name}.pid`), 'utf8'));
    expect(await run('xdg-open none.ods')).toMatchObject({ exitCode: 2 });
    await run('touch a.ods && xdg-open a.ods; sleep 60');
    await run('touch b.ods && nohup xdg-open b.ods > /dev/null 2>&1 & sleep 60');
    // The inner `sh` starts the program and not the function, so no session of its own protects
    // it: the watchdog has to spare it by its name.
    await run('sh -c "xdg-open page & sleep 60"; sleep 60');
    await delay(3000); // what does not end when it is asked to is killed after two seconds
    for (const name of ['a.ods', 'b.ods', 'page']) {
      expect(existsSync(`/proc/${pidOf(name)}/exe`)).toBe(true); // a dead process has none
      // Nothing else ends these processes before their 60 seconds are over.
      process.kill(pidOf(name));
    }
  },
);
