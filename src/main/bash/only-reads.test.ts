import { expect, test } from 'vitest';

import { setVaultPath } from '../vault/current-vault';
import { onlyDeletesBackups, onlyReads } from './only-reads';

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
])('%j only reads: %s', (command, expected) => expect(onlyReads(command)).toBe(expected));

test.each([
  ['rm -rf .marigrove/backups/2026-0[1-4]*', true],
  ['rm .marigrove/backups/a.md /vault/.marigrove/backups/b.md', true],
  ['find .marigrove/backups -type f -mtime +30 -delete', true],
  ['cd .marigrove/backups && rm -r 2026*', true],
  ['cd .marigrove && rm -r sessions', false],
  ['rm -rf .marigrove/backups/../sessions', false],
  ['rm -rf .marigrove/backups a.md', false],
  ['rm .marigrove/backups/a.md; echo > a.md', false],
  ['find .marigrove -delete', false],
])('%j only deletes backups: %s', (command, expected) => {
  setVaultPath('/vault');
  expect(onlyDeletesBackups(command, '/vault')).toBe(expected);
});
