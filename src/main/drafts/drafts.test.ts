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
/** As an earlier version has left it: texts for every vault, forms of the settings, and marks of texts that are gone. */
const EARLIER = {
  '': {
    'quick-capture': { value: 'Call Mei', at: 1 },
    'task:new': { value: { prompt: 'Water the beans' }, at: 1 },
    'provider:7': { value: { name: 'Hub' }, at: 1 },
    'answer:1': { at: 1 },
  },
  '/attic': {
    message: { value: 'Beans', at: 1 },
    'speech-provider:edge': { value: { outputPath: 'Audio' }, at: 1 },
  },
};
const file = join(appFolders().data, 'drafts.json');
writeFileSync(file, JSON.stringify(EARLIER));
registerDraftHandlers();

const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
const keep = (vaultPath: string, name: string, value?: unknown) =>
  ask(KEEP_DRAFT, vaultPath, name, JSON.stringify(value));
const read = async (vaultPath: string) => {
  setConfig('vaultPath', vaultPath);
  return ((await ask(READ_DRAFTS)) as { drafts: object }).drafts;
};

test('what an earlier version has kept for every vault moves into the open one, without its settings', async () => {
  const expected = {
    message: 'Beans',
    'quick-capture': 'Call Mei',
    'task:new': { prompt: 'Water the beans' },
  };
  expect(await read('/attic')).toEqual(expected);
  expect(await read('/cellar')).toEqual({});
  expect(await read('/attic')).toEqual(expected);
});

test('a draft comes back in its own vault alone, and every letter is on the disk', async () => {
  for (const text of ['T', 'To', 'Tom']) void keep('/garden', 'message', text);
  await keep('/kitchen', 'message', 'Soup');
  await keep('/kitchen', 'goal:1', 'Dinner');
  await keep('/kitchen', 'goal:1');
  expect(await read('/garden')).toEqual({ message: 'Tom' });
  await saveDrafts();
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    '/attic': expect.any(Object),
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
  expect(await read(makeVault())).toEqual({});
  expect(await read(moved)).toEqual({ message: 'Tomatoes' });
  rmSync(moved, { recursive: true });

  const broken = makeVault({ '.marigrove/sessions': 'no folder' });
  expect(await read(broken)).toEqual({});
});
