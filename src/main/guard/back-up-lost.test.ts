/*
 * Compares three known pictures with a later state of their folder, while the snapshot can return
 * no content.
 */
import { expect, test } from 'vitest';

import { backUpLost } from './back-up-lost';
import type { SnapshotStore } from './snapshot-store';

test('pictures that nothing has kept are named as lost, unless they were only touched', async () => {
  const known = (size: number, hash: string) => ({ times: [0, 0, size, 0], mode: 0o600, hash });
  const files = { '1.tif': known(9, 'file-1'), '2.tif': known(9, 'file-2'), '3.tif': known(9, 'file-3') };
  // 1.tif stays and gains a copy, 2.tif shrinks from 9 to 5 bytes, and 3.tif keeps its size under
  // a new hash, as after a mere touch.
  const now = {
    ...files,
    'copy of 1.tif': known(9, 'file-4'),
    '2.tif': known(5, 'a'),
    '3.tif': known(9, 'b'),
  };
  const found = await backUpLost(
    {
      vault: '/nowhere',
      snapshot: { read: () => undefined } as unknown as SnapshotStore,
      files: new Map(Object.entries(files)),
      current: new Map(Object.entries(now)),
      changed: new Map(Object.entries(now)),
      isNextRunning: false,
    },
    Object.keys(files),
  );
  expect(found).toEqual({ backups: [], lost: ['2.tif'] });
});
