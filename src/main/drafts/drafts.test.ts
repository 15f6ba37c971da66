/*
 * Runs the handlers of the drafts through the request layer and compares what they return with
 * what lies on disk. The tests share the map and the file of one process, so entries of the first
 * test are still there in the second. A read goes through the configured vault path, which is also
 * what makes a moved vault take over its old drafts.
 */
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { KEEP_DRAFT, READ_DRAFTS } from '../../shared/internal-channels';
import { appFolders } from '../app-folders';
import { answerRequest } from '../ipc/handle';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { saveModels, setConfig } from '../settings/config-store';
import { registerDraftHandlers, saveDrafts } from './drafts';

saveModels([]); // creates the program's data folder
const file = join(appFolders().data, 'drafts.json');
writeFileSync(file, '{"/attic":{"message":{"value":"Beans"}}}'); // by the last start
// Reads the stored file once, so the file has to be written before this; "/attic" is known later
// from memory alone.
registerDraftHandlers();

const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
/**
 * Without a value JSON.stringify gives undefined, which the handler takes as the order to delete
 * the draft.
 */
const keep = (vaultPath: string, name: string, value?: unknown) =>
  ask(KEEP_DRAFT, vaultPath, name, JSON.stringify(value));
const read = async (vaultPath: string) => {
  setConfig('vaultPath', vaultPath);
  return ((await ask(READ_DRAFTS)) as { drafts: object }).drafts;
};

test('a draft comes back in its own vault alone, and every letter is on the disk', async () => {
  // Not awaited, so that three requests come in while one write is pending; the last letter has to
  // win.
  for (const text of ['T', 'To', 'Tom']) void keep('/garden', 'message', text);
  await keep('/kitchen', 'message', 'Soup');
  await keep('/kitchen', 'goal:1', 'Dinner');
  await keep('/kitchen', 'goal:1');
  expect(await read('/garden')).toEqual({ message: 'Tom' });
  expect(await read('/attic')).toEqual({ message: 'Beans' });
  await saveDrafts();
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    '/attic': { message: { value: 'Beans' } },
    '/garden': { message: { value: 'Tom' } },
    '/kitchen': { message: { value: 'Soup' } },
  });
});

test('a vault that was moved takes its drafts along, and no other vault gets them', async () => {
  const vault = makeVault();
  const moved = `${vault}-moved`;
  const session = await MarigroveSessionManager.create(vault);
  session.appendUserMessage('Hello');
  await keep(vault, 'message', 'Tomatoes');
  cpSync(vault, moved, { recursive: true });
  expect(await read(moved)).toEqual({}); // a copy, beside the vault itself
  rmSync(vault, { recursive: true });
  // Asked before the moved vault, because a takeover deletes the old entry and would leave nothing
  // that this vault could wrongly get.
  expect(await read(makeVault())).toEqual({});
  expect(await read(moved)).toEqual({ message: 'Tomatoes' });
  rmSync(moved, { recursive: true });

  const broken = makeVault({ '.marigrove/sessions': 'no folder' });
  expect(await read(broken)).toEqual({});
});
