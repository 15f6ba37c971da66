/*
 * Runs the scan over small vaults on disk and compares whole results, then checks the link count
 * alone on single texts. The first expectation relies on no vault being set yet.
 */
import { utimesSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { setVaultPath } from '../current-vault';
import { countOutlinks, scanVaultForAnalytics } from './analytics-scan';

test('every note is listed with its statistics', async () => {
  expect(await scanVaultForAnalytics()).toEqual([]);
  const vault = makeVault({
    'Projects/deep/a.md': '---\ntags: [x, x]\n---\n两个 words [[b]] [[b]] ![[c.png]]',
    'b.md': '---\ntags: x, y\n---\n',
    '.hidden/c.md': '',
  });
  // Without a zone this means 23:30 local time, when the UTC date may be another one.
  const time = new Date('2024-05-30T23:30:00');
  utimesSync(join(vault, 'b.md'), time, time);
  setVaultPath(vault);
  // Sorted here, so that the test does not depend on the order in which the scan finds the files.
  const notes = (await scanVaultForAnalytics()).toSorted((a, b) => a.name.localeCompare(b.name));
  const date = expect.stringMatching(/^\d{4}-\d\d-\d\d$/);
  // The six words of "a" are two Chinese characters, "words" and three links. Its repeated tag
  // stays double, "x, y" without brackets is one tag, and the note in the hidden folder is
  // missing.
  expect(notes).toEqual([
    {
      path: 'Projects/deep/a.md',
      name: 'a',
      level1: 'Projects',
      tags: ['x', 'x'],
      wordCount: 6,
      createdAt: date,
      modifiedAt: date,
      outlinkCount: 3,
      backlinkCount: 0,
    },
    {
      path: 'b.md',
      name: 'b',
      level1: 'root',
      tags: ['x, y'],
      wordCount: 0,
      createdAt: date,
      modifiedAt: '2024-05-30',
      outlinkCount: 0,
      backlinkCount: 0,
    },
  ]);
});

test.each([
  ['see [[A]] and [[B|b]] and ![[c.png]]', 3],
  ['[[]] [[open', 0],
])('%j links out %i times', (text, count) => expect(countOutlinks(text)).toBe(count));
