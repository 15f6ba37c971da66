/*
 * Drives a `ChannelManager` with played bots whose credential check stays open until the test
 * answers it, so that a test can act while a bot is still connecting. `prepare` collects the bots
 * in the order the factory makes them, and the state of the first listed bot at each notification.
 * Text given to `say` goes through the manager to the responder, and its answer ends up in `sent`.
 */
import { expect, test } from 'vitest';

import type { ChannelConfig, ChannelTestResult } from '../../shared/types/im-channels';
import { BaseChannel } from './base-channel';
import { ChannelManager } from './channel-manager';
import type { OutboundMessage } from './types';

const CONFIG: ChannelConfig = { platform: 'telegram', enabled: true, credentials: {} };

class PlayedChannel extends BaseChannel {
  readonly platform = 'telegram';
  readonly inboundSupported = true;
  readonly sent: OutboundMessage[] = [];
  answer = (_result: ChannelTestResult) => {};
  /**
   * Must come after `answer`: the executor runs at once and puts `resolve` there, which a later
   * initializer would overwrite.
   */
  readonly checked = new Promise<ChannelTestResult>((resolve) => (this.answer = resolve));

  /**
   * Each check gets the same promise, so once it is answered, a restart connects without a second
   * answer.
   */
  validateCredentials = () => this.checked;
  say = (text: string) =>
    this.receive({ platform: 'telegram', chatId: 'c', userId: 'u', messageId: text, timestamp: 0, text });
  async send(message: OutboundMessage): Promise<undefined> {
    this.sent.push(message);
  }
}

function prepare() {
  const channels: PlayedChannel[] = [];
  const manager = new ChannelManager(
    (config, onMessage) => {
      const channel = new PlayedChannel(config, onMessage);
      channels.push(channel);
      return channel;
    },
    () => ({ respond: async ({ text }) => `You said ${text}` }),
  );
  const states: string[] = [];
  manager.onStatusChange(([status]) => states.push(status?.state ?? ''));
  return { manager, channels, states };
}

test('a bot that hangs while it connects can be stopped and replaced, and does not come back', async () => {
  const { manager, channels, states } = prepare();
  // Not awaited, because it settles only when the check is answered or cancelled.
  const first = manager.start('telegram', CONFIG);
  await expect.poll(() => manager.getStatus('telegram').state).toBe('connecting');
  await manager.stop('telegram');
  await first;
  expect(manager.getStatus('telegram').state).toBe('disconnected');
  const second = manager.start('telegram', CONFIG);
  channels[0]?.answer({ success: true, message: 'too late' });
  // `start` makes the bot only after it has disconnected the previous one, so `channels[1]` does
  // not exist at once.
  await expect.poll(() => channels.length).toBe(2);
  channels[1]?.answer({ success: true, message: 'ok' });
  expect((await second).state).toBe('connected');
  expect([channels[0]?.getState(), manager.getAllStatus()]).toMatchObject([
    'disconnected',
    [{ inboundCount: 0 }],
  ]);
  // The late answer to the first bot adds no state.
  expect(states).toEqual(['connecting', 'disconnected', 'connecting', 'connected']);
});

test('messages are answered through the bot that runs now, which keeps its counters in a restart', async () => {
  const { manager, channels } = prepare();
  const started = manager.start('telegram', CONFIG);
  await expect.poll(() => channels.length).toBe(1);
  const [channel] = channels;
  channel?.answer({ success: true, message: 'ok' });
  await started;
  void channel?.say('hi');
  await manager.settled();
  expect(channel?.sent.map(({ text }) => text)).toEqual(['You said hi']);
  // Equal credentials reconnect the same bot; a new one would wait for an answer that nobody
  // gives.
  await manager.restart('telegram', CONFIG);
  expect(manager.getStatus('telegram')).toMatchObject({ state: 'connected', inboundCount: 1 });
  await manager.stopAll();
  expect(manager.getAllStatus().map(({ state }) => state)).toEqual(['disconnected']);
  expect(manager.getStatus('slack')).toEqual({
    platform: 'slack',
    state: 'disconnected',
    inboundCount: 0,
    outboundCount: 0,
    inboundSupported: false,
  });
});
