/*
 * Runs the Feishu channel with its real transport against a local imitation of the service, which
 * can deliver messages, drop the connection and refuse tokens or kinds of message. `prepare`
 * builds both sides and clears them away again. The tests follow a message from the access list to
 * the receiver, the states of the long connection, and a reply through its fallbacks from card to
 * text. Since delivery is asynchronous, results of incoming messages are polled for.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

import { startFeishuService } from '../../../../tests/support/feishu-service';
import type { ChannelConfig } from '../../../shared/types/im-channels';
import { keyboardFromChoices } from '../ai-bridge';
import type { InboundMessage } from '../types';
import { FeishuChannel } from './feishu-channel';
import { createFeishuTransport } from './feishu-transport';

/**
 * `changes` overrides single credentials, so a test can spoil one and keep the others valid.
 */
async function prepare(options: ChannelConfig['options'], changes: Record<string, string> = {}) {
  const feishu = await startFeishuService();
  vi.stubEnv('MARIGROVE_FEISHU_ADDRESS', feishu.address);
  const credentials = { ...feishu.credentials, ...changes };
  const config: ChannelConfig = { platform: 'feishu', enabled: true, credentials, options };
  const received: InboundMessage[] = [];
  const channel = new FeishuChannel(config, (m) => received.push(m), createFeishuTransport(config));
  // Runs after a failed test too. The channel is disconnected first; otherwise it would take the
  // closing of the server for a lost connection and try to reconnect.
  onTestFinished(async () => {
    await channel.disconnect();
    await feishu.close();
    vi.unstubAllEnvs();
  });
  return { feishu, channel, received, texts: () => received.map(({ text }) => text) };
}

test('only people and chats on the list are heard, and every event is acknowledged at once', async () => {
  // One entry is a person and the other a chat. Either is enough: ou_eve is not listed, but is
  // heard in oc_team.
  const { feishu, channel, received, texts } = await prepare({ allowedChatIds: ['ou_ada', 'oc_team'] });
  await channel.connect();
  feishu.say('stranger', {}, 'ou_eve');
  feishu.say('stranger again', {}, 'ou_eve');
  feishu.say('in our group', { chat_id: 'oc_team' }, 'ou_eve');
  feishu.say('hi feishu', { create_time: '1700000000000' });
  await expect.poll(texts).toEqual(['in our group', 'hi feishu']);
  expect(received[1]).toMatchObject({
    platform: 'feishu',
    chatId: 'oc_1',
    userId: 'ou_ada',
    userName: 'ou_ada',
    timestamp: 1_700_000_000_000,
  });
  // One notice for two messages: the stranger learns the id to be put on the list once, not with
  // every attempt.
  await expect.poll(feishu.sent).toEqual([expect.stringContaining('Your Feishu ID: ou_eve.')]);
  // All four events count, including the two that were turned away.
  await expect.poll(feishu.acknowledged).toBe(4);
});

test('in groups the bot can wait for its name', async () => {
  const { feishu, channel, texts } = await prepare({
    allowedChatIds: ['ou_ada'],
    triggerOnMentionOnly: true,
  });
  await channel.connect();
  feishu.say('chatting', { chat_type: 'group', mentions: [{ id: { open_id: 'ou_other' } }] });
  feishu.say('@bot hello', { chat_type: 'group', mentions: [{ id: { open_id: 'ou_bot' } }] });
  feishu.say('alone');
  // Sorted, so the test does not depend on the order in which the two messages come through.
  await expect.poll(() => texts().toSorted((a, b) => a.localeCompare(b))).toEqual(['@bot hello', 'alone']);
});

test('the state says whether the bot hears', async () => {
  const { feishu, channel } = await prepare({});
  const states: string[] = [];
  channel.onStatusChange(({ state, error }) => {
    // `filter(Boolean)` drops a missing error and a false `isRecovering`, so an ordinary state is
    // a single word.
    states.push([state, error, channel.isRecovering && 'recovering'].filter(Boolean).join(' '));
  });
  await channel.connect();
  feishu.hangUp();
  // The fourth state is the second "connected". Disconnecting earlier could end the test before
  // the channel has reconnected by itself.
  await expect.poll(() => states.length).toBe(4);
  await channel.disconnect();
  await expect.poll(feishu.isConnected).toBe(false);
  expect(states).toEqual([
    'connecting',
    'connected',
    'error The long connection was lost, reconnecting recovering',
    'connected',
    'disconnected',
  ]);
});

test('a long connection that is refused is an error, which does not name the secret', async () => {
  const { channel } = await prepare({}, { appSecret: 'wrong-secret' });
  await channel.connect();
  expect(channel.getStatus()).toMatchObject({ state: 'error', error: 'app secret invalid' });
  // A wrong secret is not a lost connection: the channel does not report that it is recovering
  // from it.
  expect(channel.isRecovering).toBe(false);
});

test('a refused card is sent as text, and a reply that is refused in every form fails', async () => {
  const { feishu, channel } = await prepare({});
  const reply = { chatId: 'oc_1', text: '**bold**', format: 'markdown' as const };
  await channel.send(reply);
  feishu.refuse('interactive');
  await channel.send(reply);
  // Refused messages are recorded as well. The second card is the refused one, and the plain text
  // after it is the same reply in its other form.
  expect(feishu.sent()).toEqual(['card: **bold**', 'card: **bold**', '**bold**']);
  feishu.refuse('interactive');
  feishu.refuse('text');
  // With card and text both refused there is no form left, so the caller gets the error.
  await expect(channel.send(reply)).rejects.toThrow('Feishu: refused text');
});

test('choices arrive as a list, because there are no buttons', async () => {
  const { feishu, channel } = await prepare({});
  const inlineKeyboard = keyboardFromChoices(['Bread', 'Soup']);
  // The choices are handed over as a keyboard and come out below the text, after a blank line.
  await channel.send({ chatId: 'oc_1', text: 'Which one?', format: 'markdown', inlineKeyboard });
  expect(feishu.sent()).toEqual(['card: Which one?\n\n- Bread\n- Soup']);
});

test('a token that Feishu no longer accepts is replaced, and the reply arrives', async () => {
  const { feishu, channel } = await prepare({});
  // This message makes the channel fetch a token, so the refusal below hits one that is already in
  // use.
  await channel.send({ chatId: 'oc_1', text: 'one' });
  feishu.refuseToken();
  await channel.send({ chatId: 'oc_1', text: 'two' });
  expect(feishu.sent()).toEqual(['one', 'two', 'two']); // the second time with the new token
});

test('a reply that is too long for any message arrives whole, in pieces of text', async () => {
  const { feishu, channel } = await prepare({});
  // Quotation marks and backslashes are on purpose: they grow when the text is written as JSON,
  // and a Chinese character takes three bytes in UTF-8. The length of the string therefore says
  // too little about the size of the message.
  const text = Array.from({ length: 6000 }, (_, i) => `第 ${i} 行："引用" \\ 很长的回答`).join('\n');
  await channel.send({ chatId: 'oc_1', text, format: 'markdown' });
  const [card, ...pieces] = feishu.sent();
  // The whole text is tried as a card first, then sent in pieces. Joining these with line breaks
  // restores it, so every cut lies at the end of a line and costs just that line break.
  expect([card, pieces.join('\n')]).toEqual([`card: ${text}`, text]);
});

test('"done" takes the place of "working", however quickly it comes', async () => {
  const { feishu, channel } = await prepare({});
  const target = { chatId: 'oc_1', messageId: 'om_1' };
  // Both calls start without waiting for each other. The second still has to follow the first,
  // because "working" can be removed only after it has been added.
  await Promise.all([channel.react(target, 'working'), channel.react(target, 'done')]);
  expect(feishu.reactions()).toEqual(['EYES', 'removed', 'DONE']);
});
