/*
 * Checks the storage of customized prompt texts on real files, in a temporary vault that the hook
 * makes anew for each test. The tests save through the storage functions or write files directly,
 * then compare both the loaded texts and what lies in the folder. `folder` and `path` are
 * functions because `vault` gets its value after the module has loaded.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import {
  loadCustomization,
  resetSectionCustomization,
  saveCustomization,
  saveSectionCustomization,
  STORAGE_FILENAME,
} from './storage';

let vault = '';
const folder = () => join(vault, '.marigrove');
const path = () => join(folder(), STORAGE_FILENAME);

beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'prompt-'));
});

test('texts are kept by section until they are reset', async () => {
  expect(await resetSectionCustomization(vault, 'language')).toBe(false);
  // A reset that finds no text must return before the step that makes the folder.
  expect(readdirSync(vault)).toEqual([]);
  // An empty text is a customization too, so the reset below returns true for it.
  await saveSectionCustomization(vault, 'language', '');
  await saveSectionCustomization(vault, 'identity', '园丁');
  expect(readFileSync(path(), 'utf8')).toBe(
    JSON.stringify({ version: 1, customizations: { language: '', identity: '园丁' } }, null, 2),
  );
  expect(await resetSectionCustomization(vault, 'language')).toBe(true);
  expect(await loadCustomization(vault)).toEqual({ identity: '园丁' });
});

test.each([
  ['one section', () => saveSectionCustomization(vault, 'identity', 'new')],
  ['everything', () => saveCustomization(vault, { identity: 'new' })],
])('a damaged file reads as nothing, and saving %s keeps it under another name', async (_name, save) => {
  mkdirSync(folder());
  writeFileSync(path(), '{"version": 1, "customizations": {"identity": "years of wor');
  expect(await loadCustomization(vault)).toEqual({});
  await save();
  expect(await loadCustomization(vault)).toEqual({ identity: 'new' });
  const kept = readdirSync(folder()).filter((name) => name !== STORAGE_FILENAME);
  expect(kept.map((name) => readFileSync(join(folder(), name), 'utf8'))).toEqual([
    expect.stringContaining('years of wor'),
  ]);
});

test('texts that another computer has written at the same time count for the sections without one here', async () => {
  await saveSectionCustomization(vault, 'identity', 'here');
  const customizations = { identity: 'there', language: 'Latin' };
  // The copy has no version, which parsing does not ask for. Its `identity` loses to that of the
  // file itself, while its `language` fills a gap.
  writeFileSync(path().replace('.json', ' (conflicted copy).json'), JSON.stringify({ customizations }));
  expect(await loadCustomization(vault)).toEqual({ identity: 'here', language: 'Latin' });
  // `language` stands in the copy alone, so the reset must also keep it from coming back from
  // there.
  expect(await resetSectionCustomization(vault, 'language')).toBe(true);
  expect(await loadCustomization(vault)).toEqual({ identity: 'here' });
});

test('a file that cannot be read is never replaced', async () => {
  mkdirSync(path(), { recursive: true }); // reading a folder fails for everybody, the superuser too
  expect(await loadCustomization(vault)).toEqual({});
  // Loading turns the error into an empty result, but saving has to pass it on, or the text would
  // seem stored.
  await expect(saveSectionCustomization(vault, 'identity', 'new')).rejects.toThrow('EISDIR');
});
