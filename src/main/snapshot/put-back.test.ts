/*
 * Runs `putBack` twice on a missing conversation, with and without the times found at the look,
 * and checks outcome and disk.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { putBack } from './put-back';

test('a conversation that was there at the look, and is deleted before it is decided what becomes of it, stays deleted', () => {
  const vault = makeVault({ '.marigrove/folders.json': '{}' });
  const path = '.marigrove/sessions/a.jsonl';
  const file = { path, mode: 0o600, hash: 'a', writtenAt: 0, read: () => Buffer.from('{}\n') };
  const around = {
    vault,
    links: vault,
    named: [],
    isPulled: () => false,
    since: 0,
    isAfterKill: false,
    killedAt: 0,
  };
  // `found` means that the file still existed at the look, so `putBack` returns before it writes.
  expect(putBack({ ...file, found: [1, 1, 3, 1] }, around)).toEqual({ former: 'changing' });
  expect(existsSync(join(vault, path))).toBe(false);
  // Without `found`, a name or a pull, the file is written again; the outcome then also holds its
  // `state`.
  expect(putBack(file, around)).toMatchObject({ former: 'back' });
  expect(existsSync(join(vault, path))).toBe(true);
});
