/*
 * Sends requests through `answerRequest` to the registered handlers, so that channels, handlers
 * and settings are tested together. Registration happens once, with callbacks that merely record
 * their argument; the two lists and the stored settings carry over between tests.
 */
import { expect, test } from 'vitest';

import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { answerRequest } from '../ipc/handle';
import { registerCoreHandlers } from './core-handlers';

const opened: string[] = [];
const shown: string[] = [];
registerCoreHandlers(
  async (path) => void opened.push(path),
  (language) => void shown.push(language),
);

/**
 * Arguments are `unknown` so that a test can send values of the wrong type. An empty object can
 * stand for the window, as these handlers do not use it.
 */
const ask = <Args extends unknown[], Answer>(channel: RequestChannel<Args, Answer>, ...args: unknown[]) =>
  answerRequest({} as DesktopWindow, channel, args);

test('a stored vault path opens that vault, and no other value does', async () => {
  await ask(IPC_CHANNELS.SET_CONFIG, 'vaultPath', 5);
  await ask(IPC_CHANNELS.SET_CONFIG, 'language', 'zh');
  // The 5 was stored, but it is no text, so no vault was opened.
  expect([opened, shown]).toEqual([[], ['zh']]);
  await ask(IPC_CHANNELS.SET_CONFIG, 'vaultPath', '/notes');
  await ask(IPC_CHANNELS.SET_CONFIG, 'vaultPath', '');
  expect(opened).toEqual(['/notes', '']);
  expect(await ask(IPC_CHANNELS.GET_CONFIG, 'language')).toBe('zh');
  expect(await ask(IPC_CHANNELS.GET_CONFIG, 'never.written')).toBeNull();
});

test('the model list keeps its default through the bridge', async () => {
  await ask(IPC_CHANNELS.MODEL_SAVE_ALL, [{ id: 'm' }]);
  expect(await ask(IPC_CHANNELS.MODEL_GET_DEFAULT_ID)).toBe('m');
  // The model comes back with its id alone; no fields are filled in.
  expect(await ask(IPC_CHANNELS.MODEL_GET_ALL)).toEqual([{ id: 'm' }]);
  expect(await ask(IPC_CHANNELS.PROVIDER_TEST, { baseURL: 'none', apiKey: '' })).toMatchObject({
    success: false,
  });
});
