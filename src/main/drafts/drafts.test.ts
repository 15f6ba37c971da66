import { cpSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { type DraftChange, KEEP_DRAFTS, READ_DRAFTS } from '../../shared/internal-channels';
import { appFolders } from '../app-folders';
import { answerRequest } from '../ipc/handle';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { saveModels, setConfig } from '../settings/config-store';
import { registerDraftHandlers, saveDrafts } from './drafts';

saveModels([]); // creates the program's data folder
registerDraftHandlers();

const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
const keep = (...changes: Partial<DraftChange>[]) =>
  ask(
    KEEP_DRAFTS,
    changes.map((change) => ({ vaultPath: '/garden', at: Date.now(), ...change })),
  );

test('a draft comes back in its own vault alone, and no secret is ever written', async () => {
  setConfig('vaultPath', '/garden');
  await keep(
    { vaultPath: '/garden', name: 'message', value: 'Tomatoes' },
    { vaultPath: '/kitchen', name: 'message', value: 'Soup' },
    { vaultPath: '', name: 'key', value: 'sk-1', secrets: true },
    { vaultPath: '', name: 'bot', value: { token: 'sk-2', ids: '7' }, secrets: ['token'] },
  );
  expect(await ask(READ_DRAFTS)).toEqual({
    vaultPath: '/garden',
    general: { key: 'sk-1', bot: { token: 'sk-2', ids: '7' } },
    ofVault: { message: 'Tomatoes' },
  });
  await keep({ vaultPath: '/garden', name: 'message', value: undefined });
  await saveDrafts();
  const written = readFileSync(join(appFolders().data, 'drafts.json'), 'utf8');
  expect(written).not.toContain('sk-');
  const at = expect.any(Number);
  expect(JSON.parse(written)).toEqual({
    '': { bot: { value: { ids: '7' }, at }, key: { at } },
    '/garden': { message: { at } },
    '/kitchen': { message: { value: 'Soup', at } },
  });
});

test('a killed browser brings back no older text, and no message that was sent', async () => {
  const message = async () => (await ask(READ_DRAFTS)) as { ofVault: { message?: string } };
  const late = { name: 'message', isLate: true };
  await keep({ name: 'message', value: 'Tomatoes and beans', at: 2000 });
  await keep({ ...late, value: 'Tomatoes', at: 1000 });
  expect((await message()).ofVault.message).toBe('Tomatoes and beans');
  await keep({ ...late, value: 'Tomatoes and beans, please', at: 3000 });
  expect((await message()).ofVault.message).toBe('Tomatoes and beans, please');
  await keep({ name: 'message', value: undefined, at: 4000 });
  await keep({ ...late, value: 'Tomatoes and beans, please', at: 3000 });
  expect((await message()).ofVault).toEqual({});
});

test('the last letters of a form arrive late, without its secrets, which stay', async () => {
  const form = { vaultPath: '', name: 'providers', secrets: ['apiKey'] };
  await keep({
    ...form,
    value: { a: { apiKey: 'sk-3', url: 'http://a' }, b: { url: 'http://b' } },
    at: 1000,
  });
  await keep({ ...form, value: { a: { url: 'http://a.example' } }, at: 2000, isLate: true });
  const { general } = (await ask(READ_DRAFTS)) as { general: Record<string, unknown> };
  expect(general.providers).toEqual({ a: { apiKey: 'sk-3', url: 'http://a.example' } });
  await saveDrafts();
  expect(readFileSync(join(appFolders().data, 'drafts.json'), 'utf8')).not.toContain('sk-');
});

test('a vault that was moved takes its drafts along, and no other vault gets them', async () => {
  const vault = makeVault();
  const moved = `${vault}-moved`;
  const session = await MarigroveSessionManager.create(vault);
  session.appendUserMessage('Hello');
  await keep({ vaultPath: vault, name: 'message', value: 'Tomatoes' });
  const read = async (path: string) => {
    setConfig('vaultPath', path);
    return ((await ask(READ_DRAFTS)) as { ofVault: object }).ofVault;
  };
  cpSync(vault, moved, { recursive: true });
  expect(await read(moved)).toEqual({}); // a copy, beside the vault itself
  rmSync(vault, { recursive: true });
  expect(await read(makeVault())).toEqual({});
  expect(await read(moved)).toEqual({ message: 'Tomatoes' });
  rmSync(moved, { recursive: true });

  const broken = makeVault({ '.marigrove/sessions': 'no folder' });
  expect(await read(broken)).toEqual({}); // the drafts of no vault are in the same answer
});
