/*
 * Runs the Discord, Slack, DingTalk and WeCom channels against a local server that plays the
 * service. The address of the service is replaced through an environment variable, then
 * `createChannel` builds the channel as the program does, and the tests look at its status and at
 * the requests that reached the server. The last two tests need no connection: they call the
 * parsers, and the reply of DingTalk, directly.
 */
import { expect, test, vi } from 'vitest';

import { playServer } from '../../../../tests/support/played-server';
import type { ChannelConfig, ChannelPlatform } from '../../../shared/types/im-channels';
import { createChannel } from '../create-channel';
import type { DingtalkChannel } from './dingtalk-channel';
import type { DiscordChannel } from './discord-channel';
import type { SlackChannel } from './slack-channel';
import type { WecomChannel } from './wecom-channel';

const configOf = (platform: ChannelPlatform, credentials: Record<string, string>): ChannelConfig => ({
  platform,
  enabled: true,
  credentials,
});

/**
 * A complete set of credentials, from which one row below blanks `agentId` to make it incomplete.
 */
const WECOM = { corpId: 'corp', secret: 'secret of wecom', agentId: '1000002' };

// Two kinds of refusal: credentials that are missing or malformed, where the empty answer of the
// server plays no part, and credentials that look right but are turned down by the service. A
// token of blanks counts as missing.
test.each<[ChannelPlatform, Record<string, string>, object, string]>([
  ['discord', { botToken: ' ' }, {}, 'Discord bot token missing'],
  ['slack', { botToken: 'xapp-1' }, {}, 'Slack bot token missing or invalid (expected xoxb- prefix)'],
  [
    'slack',
    { botToken: 'xoxb-1', appToken: 'xapp-1' },
    { ok: false, error: 'token_revoked' },
    'token_revoked',
  ],
  ['dingtalk', { appKey: 'k' }, {}, 'Dingtalk appKey or appSecret missing'],
  ['dingtalk', { appKey: 'k', appSecret: 's' }, { code: 'no' }, 'dingtalk authentication failed'],
  ['wecom', { ...WECOM, agentId: '' }, {}, 'WeCom requires corpId, secret and agentId'],
  ['wecom', WECOM, { errmsg: 'invalid credential' }, 'wecom authentication failed'],
])('%s refuses %j', async (platform, credentials, answer, message) => {
  const server = await playServer({ body: JSON.stringify(answer) });
  // For Discord this is MARIGROVE_DISCORD_ADDRESS. It has to be set before the channel is created,
  // because the Discord transport works out its address at that moment.
  vi.stubEnv(`MARIGROVE_${platform.toUpperCase()}_ADDRESS`, server.address);
  const channel = createChannel(configOf(platform, credentials), () => {});
  // `connect` does not reject when the credentials are refused; the reason is found in the status.
  await channel.connect();
  expect(channel.getStatus()).toMatchObject({ state: 'error', error: message, inboundSupported: false });
});

// Columns: platform, credentials, answer to every request, path of the message and its body. The
// Discord token has blanks around it and is accepted nevertheless.
test.each<[ChannelPlatform, Record<string, string>, object, string, object]>([
  ['discord', { botToken: ' t\n' }, {}, '/api/v10/channels/c/messages', { content: 'hi' }],
  [
    'slack',
    { botToken: 'xoxb-1', appToken: 'xapp-1' },
    { ok: true },
    '/api/chat.postMessage',
    { channel: 'c', text: 'hi' },
  ],
  [
    'wecom',
    WECOM,
    { access_token: 'token' },
    '/cgi-bin/message/send?access_token=token',
    { touser: 'c', agentid: '1000002', msgtype: 'text', text: { content: 'hi' } },
  ],
])('%s connects and sends', async (platform, credentials, answer, path, sent) => {
  const server = await playServer({ body: JSON.stringify(answer) });
  vi.stubEnv(`MARIGROVE_${platform.toUpperCase()}_ADDRESS`, server.address);
  const channel = createChannel(configOf(platform, credentials), () => {});
  await channel.connect();
  expect(channel.getState()).toBe('connected');
  await channel.send({ chatId: 'c', text: 'hi' });
  const last = server.requests.at(-1);
  // If no request came, parsing the empty string throws, so the test cannot pass by accident.
  expect([last?.url, JSON.parse(last?.body ?? '')]).toEqual([path, sent]);
  expect(server.requests).toHaveLength(2); // the token is requested once
  expect(channel.getStatus().outboundCount).toBe(1);
});

test('a DingTalk reply goes to the webhook of its question', async () => {
  const server = await playServer({});
  // No credentials and no `connect`: a reply needs nothing but the webhook that came with the
  // question.
  const channel = createChannel(configOf('dingtalk', {}), () => {}) as DingtalkChannel;
  const question = {
    msgId: 'm',
    conversationId: 'c',
    senderId: 's',
    senderNick: 'Mei',
    text: 'hi',
    timestamp: 1,
  };
  // `parseMessage` keeps the whole message in `raw`, and `send` finds the webhook there.
  const inbound = channel.parseMessage({ ...question, sessionWebhook: `${server.address}/hook` });
  expect(inbound).toMatchObject({ chatId: 'c', userId: 's', userName: 'Mei', messageId: 'm' });
  await channel.send({ chatId: 'c', text: 'hello', inbound });
  expect(server.requests.map(({ url, body }) => [url, JSON.parse(body)])).toEqual([
    ['/hook', { msgtype: 'text', text: { content: 'hello' } }],
  ]);
  // Without the question there is no webhook. The chat id alone is not enough, and the call fails
  // before anything is posted.
  await expect(channel.send({ chatId: 'c', text: 'hello' })).rejects.toThrow('sessionWebhook');
});

test('messages of the other platforms can be read', () => {
  const discord = createChannel(configOf('discord', {}), () => {}) as DiscordChannel;
  const author = { id: '7', username: 'alice' };
  const message = { id: 'm', channel_id: '9', content: 'hi', author, timestamp: '1970-01-01T00:00:01Z' };
  expect(discord.parseMessage(message)).toMatchObject({ chatId: '9', userName: 'alice', timestamp: 1000 });
  // A Discord message without text yields undefined instead of an inbound message with a gap.
  expect(discord.parseMessage({ ...message, content: undefined })).toBeUndefined();

  const slack = createChannel(configOf('slack', {}), () => {}) as SlackChannel;
  const event = { channel: 'C9', text: 'hi', ts: '1700000000.500000', user: 'U4' };
  // Slack's `ts` is both the id of the message and its time in seconds: 1700000000.5 s are
  // 1,700,000,000,500 ms.
  expect(slack.parseEvent(event)).toMatchObject({ messageId: event.ts, timestamp: 1_700_000_000_500 });

  const wecom = createChannel(configOf('wecom', {}), () => {}) as WecomChannel;
  const callback = { FromUserName: 'mei', Content: 'hi', MsgId: 'm', CreateTime: 1_700_000_000 };
  // `CreateTime` is in seconds and is multiplied by 1000. The callback names no chat, so the
  // sender stands for it.
  expect(wecom.parseMessage(callback)).toMatchObject({ chatId: 'mei', timestamp: 1_700_000_000_000 });
});
