/*
 * Follows a picture link from its raw text to a file, in three stages: cleaning the link, listing
 * the likely places, and searching a vault on the disk. The first two are tested without any
 * files. The last builds small vaults in which several pictures share a name or lie in folders
 * that have to be skipped.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';

import { expect, test } from 'vitest';

import {
  buildObsidianImageCandidates,
  normalizeObsidianImageLink,
  resolveObsidianImagePath,
} from './obsidian-image-resolver';

function makeVault(files: string[], attachmentFolderPath?: string): string {
  const vault = mkdtempSync(join(tmpdir(), 'images-'));
  // Without a folder the key vanishes from the JSON, which leaves settings that name no attachment
  // folder.
  const settings = JSON.stringify({ attachmentFolderPath });
  for (const path of [...files, '.obsidian/app.json']) {
    mkdirSync(dirname(join(vault, path)), { recursive: true });
    writeFileSync(join(vault, path), path.endsWith('app.json') ? settings : '');
  }
  return vault;
}

// A block reference, a size and the spaces around it are cut off, and backslashes become slashes.
// "100%.png" is no valid percent encoding and has to stay as it is instead of throwing.
test.each([
  ['diagram.png#^block|300x200', 'diagram.png'],
  ['my%20folder\\a.png | 30', 'my folder/a.png'],
  ['100%.png', '100%.png'],
])('%j names %j', (link, name) => expect(normalizeObsidianImageLink(link)).toBe(name));

test('the likely places are tried in a fixed order, each once and none outside the vault', () => {
  const candidates = (link: string, folder?: string, note = 'notes/page.md') =>
    buildObsidianImageCandidates('/v', note, link, folder).map((path) => relative('/v', path));

  // Each place is tried beside the note first and then from the top of the vault, and the
  // configured folder comes before the usual names.
  expect(candidates('diagram.png', './_assets')).toEqual([
    'notes/diagram.png',
    'diagram.png',
    'notes/_assets/diagram.png',
    '_assets/diagram.png',
    'notes/attachments/diagram.png',
    'attachments/diagram.png',
    'notes/assets/diagram.png',
    'assets/diagram.png',
    'notes/images/diagram.png',
    'images/diagram.png',
    'notes/.marigrove/images/diagram.png',
    '.marigrove/images/diagram.png',
  ]);
  // Both settings mean a place that is on the list already, so they add nothing.
  expect(candidates('a.png', './')).toEqual(candidates('a.png'));
  expect(candidates('a.png', '/')).toEqual(candidates('a.png'));
  // From a note at the top of the vault this link climbs out of it, and such paths have to be
  // dropped.
  expect(candidates('../../a.png', undefined, 'page.md').filter((path) => path.startsWith('..'))).toEqual([]);
});

// "gone/same.png" names a folder that does not exist and still finds a picture by its name. The
// two links with "%20" differ: one file has a space in its name, the other has those very
// characters. `undefined` stands for no picture, as in the skipped folders.
test.each([
  ['diagram.png', 'notes/_assets/diagram.png'],
  ['DEEP.png|200', 'x/y/deep.PNG'],
  ['b/same.png', 'far/b/same.png'], // not the one in "ab" or the first of that name
  ['gone/same.png', 'far/a/same.png'],
  ['made.png', '.marigrove/canvas/made.png'],
  ['secret.png', undefined],
  ['https://example.org/diagram.png', undefined],
  ['#heading', undefined],
  ['plan%20%231.png|300', 'x/plan #1.png'],
  ['my%20plan.png|300', 'x/my%20plan.png'],
  ['Übersicht.png', `x/${'Übersicht'.normalize('NFD')}.png`],
])('the picture %j is %j', async (link, expected) => {
  const vault = makeVault(
    [
      'notes/_assets/diagram.png',
      'x/y/deep.PNG',
      'x/plan #1.png',
      'x/my%20plan.png',
      `x/${'Übersicht'.normalize('NFD')}.png`,
      'far/a/same.png',
      'far/ab/same.png',
      'far/b/same.png',
      '.marigrove/canvas/made.png',
      '.git/secret.png',
      'node_modules/secret.png',
    ],
    './_assets',
  );
  expect(await resolveObsidianImagePath(vault, 'notes/page.md', link)).toBe(
    expected && join(vault, expected),
  );
});

// From "far/c" the picture in "far/a" wins over the one in "a", because it shares the folder "far"
// with the note. From the top, "a/same.png" is the least deep.
test('of several pictures with one name the nearest to the note counts', async () => {
  const vault = makeVault(['a/same.png', 'far/a/same.png', 'far/b/pics/same.png']);
  const found = (note: string) => resolveObsidianImagePath(vault, note, 'same.png');
  expect(await found('far/b/page.md')).toBe(join(vault, 'far/b/pics/same.png'));
  expect(await found('far/c/page.md')).toBe(join(vault, 'far/a/same.png'));
  expect(await found('page.md')).toBe(join(vault, 'a/same.png'));
});
