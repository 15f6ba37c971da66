import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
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
/** As an earlier version has left it: whole forms with their choices, and forms that are gone. */
const EARLIER = {
  'image-choices': { one: { providerId: 'llm', baseURL: 'http://foreign' } },
  'task:7': { prompt: 'Water the beans', notify: false },
  message: 'Beans',
};
const stored = Object.entries(EARLIER).map(([name, value]) => [name, { value, at: Date.now() }]);
const file = join(appFolders().data, 'drafts.json');
writeFileSync(file, JSON.stringify({ '/attic': Object.fromEntries(stored) }));
registerDraftHandlers();

const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);
const keep = (...changes: Partial<DraftChange>[]) =>
  ask(
    KEEP_DRAFTS,
    changes.map((change) => ({ vaultPath: '/garden', at: Date.now(), ...change })),
  );

test('an earlier version has left its texts behind, and none of its choices', async () => {
  setConfig('vaultPath', '/attic');
  expect(await ask(READ_DRAFTS)).toEqual({
    vaultPath: '/attic',
    general: {},
    ofVault: { 'task:7': { prompt: 'Water the beans' }, message: 'Beans' },
  });
});

test('a draft comes back in its own vault alone, and no secret is ever written', async () => {
  setConfig('vaultPath', '/garden');
  await keep(
    { vaultPath: '/garden', name: 'message', value: 'Tomatoes' },
    { vaultPath: '/kitchen', name: 'message', value: 'Soup' },
    { vaultPath: '', name: 'answer:1', value: 'sk-1' },
    {
      vaultPath: '',
      name: 'channel:telegram',
      value: { credentials: { botToken: 'sk-2' }, allowedIds: '7' },
    },
    { vaultPath: '', name: 'nobody-declared-this', value: 'sk-3' },
    { vaultPath: '', name: 'new-mcp-server', value: { name: 'Hub', url: 'https://hub.example?key=sk-4' } },
  );
  expect(await ask(READ_DRAFTS)).toEqual({
    vaultPath: '/garden',
    general: {
      'answer:1': 'sk-1',
      'channel:telegram': { credentials: { botToken: 'sk-2' }, allowedIds: '7' },
      'nobody-declared-this': 'sk-3',
      'new-mcp-server': { name: 'Hub', url: 'https://hub.example?key=sk-4' },
    },
    ofVault: { message: 'Tomatoes' },
  });
  await keep({ vaultPath: '/garden', name: 'message', value: undefined });
  await saveDrafts();
  const written = readFileSync(file, 'utf8');
  expect(written).not.toContain('sk-');
  const at = expect.any(Number);
  expect(JSON.parse(written)).toEqual({
    '': {
      'channel:telegram': { value: { allowedIds: '7' }, at },
      'answer:1': { at },
      'nobody-declared-this': { at },
      'new-mcp-server': { value: { name: 'Hub' }, at },
    },
    '/attic': expect.any(Object),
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
  const form = { vaultPath: '', name: 'provider:new' };
  await keep({ ...form, value: { name: 'A', apiKey: 'sk-3', baseURL: 'http://a' }, at: 1000 });
  await keep({ ...form, value: { baseURL: 'http://a.example' }, at: 2000, isLate: true });
  const { general } = (await ask(READ_DRAFTS)) as { general: Record<string, unknown> };
  expect(general['provider:new']).toEqual({ apiKey: 'sk-3', baseURL: 'http://a.example' });
  await saveDrafts();
  expect(readFileSync(file, 'utf8')).not.toContain('sk-');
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
