/*
 * Sends requests to the channel handlers the way the window does, through answerRequest, and
 * checks that each is answered with a result, also when nothing is configured or the disk is full.
 * One Discord bot is saved, tested, started and stopped in a single test, whose steps build on the
 * stored state left by those before.
 */
import { expect, test, vi } from 'vitest';

import { playServer } from '../../../tests/support/played-server';
import type { DesktopWindow } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ChannelConfig } from '../../shared/types/im-channels';
import { answerRequest } from '../ipc/handle';
import { store } from '../settings/settings-store';
import { registerChannelHandlers } from './handlers';

const ask = (channel: string, ...args: unknown[]) => answerRequest({} as DesktopWindow, channel, args);

test('requests of the window never reject, and a save answers with what is stored', async () => {
  registerChannelHandlers();
  expect(await ask(IPC_CHANNELS.CHANNELS_TEST, 'discord')).toEqual({
    success: false,
    message: '尚未配置该平台',
  });
  expect(await ask(IPC_CHANNELS.CHANNELS_START, 'discord')).toMatchObject({ state: 'disconnected' });

  const server = await playServer({});
  vi.stubEnv('MARIGROVE_DISCORD_ADDRESS', server.address);
  const config: ChannelConfig = { platform: 'discord', enabled: false, credentials: { botToken: 'token' } };
  expect(await ask(IPC_CHANNELS.CHANNELS_SAVE_CONFIG, 'discord', config)).toEqual({ discord: config });
  expect(await ask(IPC_CHANNELS.CHANNELS_TEST, 'discord')).toMatchObject({
    success: true,
    message: expect.stringMatching(/^凭据有效（入站监听待支持）/),
  });
  expect(await ask(IPC_CHANNELS.CHANNELS_START, 'discord')).toMatchObject({ state: 'connected' });

  // From here on nothing can be stored.
  vi.spyOn(store, 'set').mockImplementation(() => {
    throw new Error('No space left on the disk');
  });
  // Starting has turned the switch on. The save that fails below would turn it off, so the answer
  // has to show the record as it still is.
  const started = { ...config, enabled: true };
  expect(await ask(IPC_CHANNELS.CHANNELS_SAVE_CONFIG, 'discord', config)).toEqual({ discord: started });
  // The bot stops although its switch could not be stored.
  expect(await ask(IPC_CHANNELS.CHANNELS_STOP, 'discord')).toMatchObject({ state: 'disconnected' });
  vi.restoreAllMocks();

  // A platform without a channel can be stored, and starting it must still answer with a state.
  expect(
    await ask(IPC_CHANNELS.CHANNELS_SAVE_CONFIG, 'other', { ...config, platform: 'other' }),
  ).toHaveProperty('other');
  expect(await ask(IPC_CHANNELS.CHANNELS_START, 'other')).toMatchObject({ state: 'disconnected' });
  await ask(IPC_CHANNELS.CHANNELS_DELETE_CONFIG, 'other');
  // Discord is still switched on, because the stop above could not store the change.
  expect(await ask(IPC_CHANNELS.CHANNELS_LIST_CONFIG)).toEqual({ discord: started });
});
