/*
 * Checks two judgements on shell commands: whether one writes nothing, and whether one deletes
 * only backups. The first works on the text alone, while the second also resolves paths against a
 * vault on disk.
 */
import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { onlyDeletesBackups, onlyReads } from './only-reads';

// Doubt counts as writing: `sort -ro` fails since `-o` is not among the accepted options, and
// `catalog` since a known name must end there.
test.each([
  ['cat a.md | grep -n "x" | head -3 2>/dev/null', true],
  ['cd Inbox && ls -la; pwd', true],
  ['du -ah . | sort -rh | head -20', true],
  ['sort -ro a.md a.md', false],
  ['cat a.md > b.md', false],
  ['cat "$(rm a.md)"', false],
  ['ls | xargs rm', false],
  ['ls\ntouch a.md', false],
  ['grep x a.md & rm a.md', false],
  ['catalog', false],
  ['echo () ( rm a.md ); echo', false],
  ['echo \\2>/dev/null\ntouch a.md', false],
  [`echo \\\n# "\ntouch a.md\n# "`, false],
  [`echo a\r#'\necho ' ; touch a.md ; echo ''`, false],
])('%j only reads: %s', (command, expected) => expect(onlyReads(command)).toBe(expected));

/**
 * The backups folder must exist, because a leading `cd` is followed only into a folder found on
 * disk; otherwise paths resolve from `/`.
 */
const vault = makeVault({ '.marigrove/backups/a.md': '' });

// Every target has to lie in the backups, so one `a.md` beside them spoils the command. After `cd
// -` the folder counts as `/`, which turns `2026*` into `/2026*`.
test.each([
  ['rm -rf .marigrove/backups/2026-0[1-4]*/ 2>/dev/null', true],
  [`rm -- ".marigrove/backups/My note (1).md" ${vault}/.marigrove/backups/b.md`, true],
  ['find .marigrove/backups -type f -mtime +30 -delete', true],
  [`find .marigrove/backups -mindepth 1 ! -name '*.md' -mtime +30 -exec rm -rf {} +`, true],
  ['du -sh .marigrove/backups; rm -r .marigrove/backups/2026* && df -h . | tail -1', true],
  ['# Make room\ncd .marigrove/backups && rm -r 2026* && cd - && ls', true],
  ['cd .marigrove && rm -r sessions', false],
  ['cd .marigrove/backup; rm -r 2026*', false],
  ['cd .marigrove/backups && cd - && rm -r 2026*', false],
  ['cd .marigrove/backups && rm -r ~ada/Notes', false],
  ['rm -rf .marigrove/backups/../sessions', false],
  ['rm -rf .marigrove/backups/.*/sessions', false],
  ['rm -rf .marigrove/backups a.md', false],
  ['rm -rf .marigrove/backups $NOTE', false],
  ['rm .marigrove/backups/a.md; echo > a.md', false],
  ['rm -rf .marigrove/backups/2026*; git clean -fdxq', false],
  ['ls .marigrove/backups | xargs rm', false],
  ['find .marigrove/backups -name a.md -exec mv {} . +', false],
  ['find .marigrove/backups -fprint a.md', false],
  ['find .marigrove -delete', false],
  ['find -delete', false],
])('%j only deletes backups: %s', (command, expected) =>
  expect(onlyDeletesBackups(command, vault)).toBe(expected),
);
