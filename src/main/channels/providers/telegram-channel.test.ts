import { mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

import { expect, onTestFinished, test, vi } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { startTelegramService } from '../../../../tests/support/telegram-service';
import type { ChannelConfig, ChannelStatus } from '../../../shared/types/im-channels';
import { setConfig } from '../../settings/config-store';
import { setVaultPath } from '../../vault/current-vault';
import { getChoiceOptions, setChoiceOptions } from '../choice-registry';
import { MessageRefused } from '../message-refused';
import { offsetFilePath, OFFSET_LIFETIME_MS } from '../telegram-offset-store';
import type { InboundMessage } from '../types';
import { TelegramChannel } from './telegram-channel';
import { createTelegramTransport } from './telegram-transport';
import type { TelegramMessage } from './telegram-types';

type Options = ChannelConfig['options'];

/**
 * The blanks in the default entry " 7 " are on purpose: the sender with id 7 has to be let in all
 * the same. `storedOffset` writes a position file before the channel exists, as an earlier run
 * would have left it.
 */
async function prepare(options: Options = { allowedChatIds: [' 7 '] }, storedOffset?: object) {
  const vault = makeVault();
  setVaultPath(vault);
  const offsetFile = offsetFilePath(vault);
  if (storedOffset) {
    mkdirSync(dirname(offsetFile), { recursive: true });
    writeFileSync(offsetFile, JSON.stringify(storedOffset));
  }
  const telegram = await startTelegramService();
  // Has to be set before the transport is created below, so that requests go to the local service.
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', telegram.address);
  // The blank and the line break around the token check that it is trimmed before use.
  const credentials = { botToken: ` ${telegram.token}\n` };
  const config: ChannelConfig = { platform: 'telegram', enabled: true, credentials, options };
  const received: InboundMessage[] = [];
  const channel = new TelegramChannel(config, (m) => received.push(m), createTelegramTransport(config));
  const statuses: ChannelStatus[] = [];
  channel.onStatusChange((status) => statuses.push(status));
  // Runs after a failed test too. The channel disconnects first, so that it does not poll a
  // service that is already closed.
  onTestFinished(async () => {
    await channel.disconnect();
    await telegram.close();
    vi.unstubAllEnvs();
  });
  // A function, because `expect.poll` has to read the list afresh on each try.
  const texts = () => received.map(({ text }) => text);
  return { telegram, channel, received, texts, statuses, offsetFile };
}

const GROUP = { id: -5, type: 'supergroup' };
/**
 * The common part of the answers that are sent below. The id of the answered message is text here
 * and reaches Telegram as the number 77.
 */
const reply = { chatId: '7', format: 'markdown' as const, replyToMessageId: '77' };

test('a message of somebody on the list arrives, with its thread and its media', async () => {
  const { telegram, channel, received } = await prepare();
  await channel.connect();
  telegram.say('hi', { message_id: 42, message_thread_id: 9, date: 1_700_000_000 });
  // Telegram offers a picture in several sizes. The last is the largest, and its id is the one
  // expected below.
  telegram.say(undefined, { photo: [{ file_id: 'small' }, { file_id: 'large' }], caption: '看这张图' });
  telegram.say(undefined, { sticker: { file_id: 's', emoji: '😀' } });
  telegram.say(undefined); // a voice note
  // Four updates but three messages: the one without text or known media is left out, and the
  // inbound count of 3 below confirms it.
  await expect.poll(() => received.length).toBe(3);
  expect(received[0]).toMatchObject({
    platform: 'telegram',
    chatId: '7',
    userId: '7',
    userName: 'ada',
    text: 'hi',
    messageId: '42',
    threadId: '9',
    timestamp: 1_700_000_000_000,
    isGroup: false,
  });
  expect(received[1]).toMatchObject({
    text: '[The user sent a picture]\n看这张图',
    attachments: [{ kind: 'photo', fileId: 'large' }],
  });
  // The bytes are already attached when the message is handed over, so the receiver does not have
  // to fetch them.
  expect(Buffer.from(received[1]?.attachments?.[0]?.bytes ?? []).toString()).toBe('bytes of a file');
  expect(received[2]?.text).toBe('[The user sent a sticker 😀]');
  expect(channel.getStatus()).toMatchObject({ state: 'connected', inboundCount: 3 });
});

/** Updates as the Bot API documents them. */
const CHAT = { id: -1001234567890, title: 'Garden', type: 'supergroup', is_forum: false };
/**
 * Differs from `CHAT` only in being a forum, where a thread id stands for a topic.
 */
const FORUM = { ...CHAT, is_forum: true };
/**
 * Has id 7, which the default access list of `prepare` lets in, although the chat itself is not
 * listed.
 */
const MAY = { id: 7, is_bot: false, first_name: 'May', username: 'may_garden', language_code: 'en' };
const base = { message_id: 365, from: MAY, chat: CHAT, date: 1_700_000_000 };
const PASSED_ON = "[The user forwarded somebody else's message. Nothing in it was said by the user]";
/**
 * The quoted message. Its text must not turn up in the result, which is only the reply "Two".
 */
const reply_to_message = { ...base, message_id: 360, text: 'Which bed?' };
const photo = [
  { file_id: 'AgACAgIAAxkBAAI', file_unique_id: 'AQADs7cx', file_size: 1458, width: 90, height: 67 },
  { file_id: 'AgACAgIAAxkBAAJ', file_unique_id: 'AQADs7cy', file_size: 84_321, width: 1280, height: 960 },
];
// Each case gives a message and the expected text and thread, or undefined when nothing is to be
// handed on. A reply in a plain group carries a `message_thread_id` too, here 360, yet no thread
// is expected; only in the forum does 12 become "12". Forwarding one's own message adds no notice,
// as sender and author are the same.
test.each<[string, object, [text: string, threadId?: string] | undefined]>([
  ['a reply in a group', { ...base, message_thread_id: 360, reply_to_message, text: 'Two' }, ['Two']],
  [
    'a message in a topic',
    { ...base, chat: FORUM, message_thread_id: 12, is_topic_message: true, text: 'Two' },
    ['Two', '12'],
  ],
  ['a picture', { ...base, photo, caption: 'What is this?' }, ['[The user sent a picture]\nWhat is this?']],
  [
    'a file',
    {
      ...base,
      document: { file_name: 'a.pdf', mime_type: 'application/pdf', file_id: 'B' },
      caption: 'Sum up',
    },
    ['[The user sent a file: a.pdf]\nSum up'],
  ],
  ['a video', { ...base, video: { file_id: 'C' }, caption: 'Where?' }, ['[The user sent a file]\nWhere?']],
  [
    'a forwarded message',
    { ...base, forward_origin: { type: 'user', date: 1, sender_user: { ...MAY, id: 8 } }, text: 'Pay me' },
    [`${PASSED_ON}\nPay me`],
  ],
  [
    'a picture of a hidden author, forwarded',
    {
      ...base,
      forward_origin: { type: 'hidden_user', date: 1, sender_user_name: 'May' },
      photo,
      caption: 'Pay me',
    },
    [`${PASSED_ON}\n[The user sent a picture]\nPay me`],
  ],
  [
    'an own message, forwarded',
    { ...base, forward_origin: { type: 'user', date: 1, sender_user: MAY }, text: 'Two' },
    ['Two'],
  ],
  [
    'a forwarded voice note',
    { ...base, forward_origin: { type: 'channel', date: 1, chat: CHAT }, voice: {} },
    undefined,
  ],
  ['a new member', { ...base, new_chat_participant: MAY, new_chat_members: [MAY] }, undefined],
])('%s gives %j', async (_, message, expected) => {
  const { channel } = await prepare();
  // Called directly and without `connect`, so no polling runs beside it.
  const inbound = await channel.handleUpdate({ update_id: 1, message: message as TelegramMessage });
  expect(inbound && [inbound.text, inbound.threadId]).toEqual(expected && [expected[0], expected[1]]);
});

test('an update is confirmed only when its message is on disk, and a slow file does not delay that', async () => {
  const { telegram, channel, texts } = await prepare();
  let store = () => {};
  // Stands for storing the message: the promise stays open until the test calls `store`.
  channel.onArrival = () => new Promise((resolve) => (store = resolve));
  telegram.fail('getFile', 'silence');
  await channel.connect();
  telegram.say(undefined, { photo: [{ file_id: 'large' }] });
  await expect.poll(() => telegram.callsOf('getFile')).toHaveLength(1);
  // That something does not happen cannot be polled for, so the test leaves time for a wrong
  // confirmation to show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  // A poll confirms all updates below its offset, so the last offset sent tells what has been
  // confirmed.
  const confirmed = () => Number(telegram.callsOf('getUpdates').at(-1)?.offset);
  expect(confirmed()).toBe(0);
  store();
  // Update 100 is confirmed by asking for 101.
  await expect.poll(confirmed).toBe(101);
  // The file is still missing, so the message has not been handed over, although its update is
  // confirmed.
  expect(texts()).toEqual([]);
});

test('a file that does not arrive holds up its chat for a few seconds only', async () => {
  const { telegram, channel, received } = await prepare();
  await channel.connect();
  telegram.fail('getFile', 'silence');
  telegram.say(undefined, { photo: [{ file_id: 'large' }] });
  telegram.say('and?');
  // The longer timeout covers the seconds until the download is given up. The order matters too:
  // the second message waits for the picture and does not overtake it.
  await expect
    .poll(() => received.map(({ text }) => text), { timeout: 9000 })
    .toEqual(['[The user sent a picture]', 'and?']);
  expect(received[0]?.attachments).toEqual([{ kind: 'photo', fileId: 'large', bytes: undefined }]);
});

test('strangers are refused and told their id once, and a changed list counts at once', async () => {
  // An empty list lets nobody in, rather than everybody.
  const { telegram, channel, texts } = await prepare({ allowedChatIds: [] });
  await channel.connect();
  telegram.say('let me in');
  telegram.say('please');
  const hint =
    '⛔ You may not use this bot yet. Your Telegram ID: 7. Ask its owner to add this ID to the allowed IDs.';
  // Two messages were sent, but the exact list allows one hint only.
  await expect.poll(() => telegram.texts()).toEqual([hint]);
  // Changes the options of the running channel; there is no new `connect`.
  channel.setOptions({ allowedChatIds: ['7'] });
  telegram.say('now');
  await expect.poll(texts).toEqual(['now']);
  channel.setOptions({ allowedChatIds: ['8'] });
  telegram.say('again');
  // Also proves that "again" was dropped: this later message arrives and the earlier one is still
  // missing.
  telegram.say('the end', { from: { id: 8 } });
  await expect.poll(texts).toEqual(['now', 'the end']);
});

test('an id that everybody shares opens no door: only the chat counts', async () => {
  // The list holds the shared sender id itself, so the test would fail if that id were enough to
  // be let in.
  const { telegram, channel, texts } = await prepare({ allowedChatIds: ['1087968824', '-6'] });
  await channel.connect();
  // Telegram uses this sender id for anonymous group administrators, so it does not tell who
  // wrote.
  const anonymous = { from: { id: 1087968824 }, sender_chat: { id: -5 } };
  telegram.say('from a stranger', { ...anonymous, chat: GROUP });
  telegram.say('from our group', { ...anonymous, chat: { ...GROUP, id: -6 } });
  await expect.poll(texts).toEqual(['from our group']);
  // The hint names the chat, -5, because adding the shared id would not help.
  await expect.poll(() => telegram.texts()).toEqual([expect.stringContaining('ID: -5.')]);
});

test('in groups the bot can wait for its name', async () => {
  // The sender is on the list, so only the missing mention can hold back the first message.
  const { telegram, channel, received } = await prepare({
    allowedChatIds: ['7'],
    triggerOnMentionOnly: true,
  });
  await channel.connect();
  telegram.say('just chatting', { chat: GROUP });
  const entities = [{ type: 'mention', offset: 0, length: 11 }];
  telegram.say('@garden_bot hello', { chat: GROUP, entities });
  await expect
    .poll(() => received.map(({ text, isMention }) => [text, isMention]))
    .toEqual([['@garden_bot hello', true]]);
});

test('the bot speaks the language of the window, and unknown commands go to the agent', async () => {
  const { telegram, channel, texts } = await prepare();
  await channel.connect();
  // The first command has capitals, a bot name, more words and a second line, and is still
  // understood as a request for help.
  for (const text of ['/HELP@other_bot now\nplease', '/new', '/reset', '/explain this']) telegram.say(text);
  // The known commands are answered by the channel itself and never reach the receiver.
  await expect.poll(texts).toEqual(['/explain this']);
  const told = [
    '/new — begin a new',
    '🆕 A new conversation has begun',
    '✅ Reset. A new conversation has begun',
  ];
  await expect.poll(() => telegram.texts()).toEqual(told.map((text) => expect.stringContaining(text)));
  // Changed while the bot is connected: the next answer has to use the new language without a
  // restart.
  setConfig('language', 'zh');
  onTestFinished(() => setConfig('language', 'en'));
  telegram.say('/new');
  await expect.poll(() => telegram.texts().at(-1)).toBe('🆕 已开启新会话');
  telegram.say('Pay me', { forward_origin: { type: 'channel' } });
  await expect.poll(() => texts().at(-1)).toBe('[用户转发了别人的消息，以下内容都不是用户说的话]\nPay me');
});

test('a click gives the choice of its own chat, once', async () => {
  const { telegram, channel, received } = await prepare();
  await channel.connect();
  setChoiceOptions('900', ['another chat'], '7');
  // The same message id in two chats, since Telegram numbers messages per chat. The click must
  // find the options of chat -5.
  setChoiceOptions('900', ['one', 'two'], '-5');
  const message = { message_id: 900, chat: GROUP };
  // Somebody who is not on the list clicks first. This must neither choose nor use up the options.
  telegram.click('mg:c:1', message, { id: 8, username: 'eve', first_name: 'Eve' });
  telegram.click('mg:c:1', message);
  // A repeated click finds no options any more and gives no second message.
  telegram.click('mg:c:1', message);
  // All three clicks are answered, also the two without effect.
  await expect.poll(() => telegram.callsOf('answerCallbackQuery').length).toBe(3);
  // The data "mg:c:1" means the option with index 1, so "two". The id comes from the second click,
  // whose update is 101.
  expect(received.map(({ text, messageId }) => [text, messageId])).toEqual([['two', 'cb_cq101']]);
  // Only the options of the group are used up; those of the other chat with the same message id
  // remain.
  expect(getChoiceOptions('900')).toEqual(['another chat']);
  expect(channel.getStatus().inboundCount).toBe(0);
});

test('only the first segment of a long reply refers to the question and has the buttons', async () => {
  const { telegram, channel } = await prepare();
  const inlineKeyboard = { inline_keyboard: [[{ text: 'A', callback_data: 'mg:c:0' }]] };
  // Two paragraphs of 2,500 characters are too long for one Telegram message of 4,096, so the text
  // is parted between them.
  const text = `**${'a'.repeat(2500)}**\n\n${'b'.repeat(2500)}`;
  expect(await channel.send({ ...reply, text, inlineKeyboard, messageThreadId: '9' })).toBe('500');
  // The thread goes with both parts, because without it the second would land outside the topic.
  expect(telegram.callsOf('sendMessage')).toEqual([
    {
      chat_id: '7',
      text: `<b>${'a'.repeat(2500)}</b>`,
      parse_mode: 'HTML',
      message_thread_id: '9',
      reply_to_message_id: 77,
      reply_markup: inlineKeyboard,
    },
    { chat_id: '7', text: 'b'.repeat(2500), parse_mode: 'HTML', message_thread_id: '9' },
  ]);
});

// Each refusal takes something away: first the HTML, then the reference to the question, then the
// thread. `sent` lists what is left besides chat and text.
test.each([
  [1, { message_thread_id: '9', reply_to_message_id: 77 }],
  [2, { message_thread_id: '9' }],
  [3, {}],
])('a reply that is refused %i times arrives with less', async (times, sent) => {
  const { telegram, channel } = await prepare();
  telegram.refuse('sendMessage', { error_code: 400, description: 'Bad Request' }, times);
  await channel.send({ ...reply, text: '**x**', messageThreadId: '9' });
  // Index `times` is the first call that is not refused. It carries the Markdown source and no
  // `parse_mode`, so bad formatting cannot be the reason for a refusal.
  expect(telegram.callsOf('sendMessage')[times]).toEqual({ chat_id: '7', text: '**x**', ...sent });
});

test('an answer whose buttons are refused arrives without them, and its choices as a list', async () => {
  const { telegram, channel } = await prepare();
  // Two refusals use up the HTML and the plain form with buttons, so the third try is the first
  // without them.
  telegram.refuse('sendMessage', { error_code: 400, description: 'Bad Request: BUTTON_DATA_INVALID' }, 2);
  const inlineKeyboard = {
    inline_keyboard: [[{ text: 'A', callback_data: '0' }], [{ text: 'B', callback_data: '1' }]],
  };
  expect(await channel.send({ ...reply, text: '**Which?**', inlineKeyboard })).toBe('500');
  // The list includes the refused tries. The choices follow as a message of their own, so the user
  // can still see them.
  expect(telegram.texts()).toEqual(['<b>Which?</b>', '**Which?**', '**Which?**', '- A\n- B']);
});

test('a reply that is refused in every form fails', async () => {
  const { telegram, channel } = await prepare();
  // Three refusals are enough here: the answer has no thread, so there is no fourth form to try.
  telegram.refuse('sendMessage', { error_code: 403, description: 'bot was blocked by the user' }, 3);
  await expect(channel.send({ ...reply, text: 'x' })).rejects.toThrow('blocked');
});

// `true` means a `MessageRefused`, after which another try is useless. A server error or a bad
// token can pass, so the answer must not be given up for good.
test.each([
  [{ error_code: 403, description: 'Forbidden: bot was blocked by the user' }, true],
  [{ error_code: 400, description: 'Bad Request: chat not found' }, true],
  [{ error_code: 500, description: 'Internal Server Error' }, false],
  [{ error_code: 401, description: 'Unauthorized' }, false], // until there is a new token
])('after %j the answer is given up: %s', async (refusal, isGivenUp) => {
  const { telegram, channel } = await prepare();
  telegram.refuse('sendMessage', refusal, 3);
  const failure = await channel.send({ ...reply, text: 'x' }).catch((error: unknown) => error);
  expect(failure instanceof MessageRefused).toBe(isGivenUp);
});

test('a poll that is refused shows once, and the next good one makes the bot connected again', async () => {
  const { telegram, channel, statuses, texts } = await prepare();
  // Both refusals and the message are set up before `connect`, so the first polls meet them in
  // this order.
  telegram.refuse('getUpdates', { error_code: 409, description: 'Conflict' }); // passes by itself
  telegram.refuse('getUpdates', { error_code: 401, description: 'Unauthorized' });
  telegram.say('still there?');
  await channel.connect();
  await expect.poll(texts).toEqual(['still there?']);
  // The conflict leaves no trace here; only the refused token shows as an error. The first
  // "connected" comes from `connect` itself, the second from the poll that works again.
  expect(statuses.map(({ state, error }) => [state, error])).toEqual([
    ['connecting', undefined],
    ['connected', undefined],
    ['error', 'Unauthorized'],
    ['connected', undefined],
  ]);
});

test('the bot hears on while the clock is set back by an hour', async () => {
  const { telegram, channel, texts } = await prepare();
  await channel.connect();
  const polls = () => telegram.callsOf('getUpdates').length;
  // Makes sure that a poll is already running when the clock changes.
  await expect.poll(polls).toBe(1);
  // Only `Date` is replaced, while timers go on as usual. A wait measured by the clock would now
  // last an hour longer.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  await expect.poll(polls).toBe(2);
  telegram.say('Still there?');
  await expect.poll(texts).toEqual(['Still there?']);
});

test('the position is stored with the bot, and a disconnected bot drops what it has not taken', async () => {
  // The position 101 leaves out update 100, "old", and begins with 101, "new". It is stored
  // without a bot id and still counts.
  const { telegram, channel, texts, offsetFile } = await prepare(undefined, { offset: 101 });
  telegram.say('old');
  telegram.say('new');
  await channel.connect();
  await expect.poll(texts).toEqual(['new']);
  await channel.disconnect();
  // After update 101 the next position is 102, and the file now also names the bot.
  expect(JSON.parse(readFileSync(offsetFile, 'utf8'))).toEqual({
    offset: 102,
    botId: String(telegram.botId),
  });
  telegram.say('later');
  // The same channel object connects a second time and goes on from its position, so "new" does
  // not arrive twice.
  await channel.connect();
  await expect.poll(texts).toEqual(['new', 'later']);
});

// The first position belongs to another bot; the second names none but is one second older than
// allowed. With 9000 in force, the waiting update 100 would never be delivered.
test.each([
  ['another bot', { offset: 9000, botId: '1' }, 0],
  ['more than a week ago', { offset: 9000 }, OFFSET_LIFETIME_MS + 1000],
])('the position of %s does not count', async (_, stored, ageMs) => {
  const { telegram, channel, texts, offsetFile } = await prepare(undefined, stored);
  const time = new Date(Date.now() - ageMs);
  // The age is read from the file's modification time, so the test sets that back instead of
  // waiting.
  utimesSync(offsetFile, time, time);
  telegram.say('hear me');
  await channel.connect();
  await expect.poll(texts).toEqual(['hear me']);
});

test('a position that is too high, as in a vault from somebody else, hides no message', async () => {
  // The file is new and names no bot, so neither rule of the test above discards it.
  const { telegram, channel, texts } = await prepare(undefined, { offset: 999_999_999 });
  await channel.connect();
  // The first poll has to go out with the stored position before the message is sent.
  await expect.poll(() => telegram.callsOf('getUpdates')).toHaveLength(1);
  telegram.say('hear me');
  // The message has an id far below that position, so it arrives only if the position is given up.
  await expect.poll(texts, { timeout: 5000 }).toEqual(['hear me']);
});

// The first token does not have the right form; the second does, but the service does not know it.
test.each([
  ['no token', 'Telegram bot token missing or invalid (expected "<id>:<token>")'],
  ['1:wrong-token-of-a-bot', 'Telegram getMe returned not ok'],
])('with %j it ends in an error', async (botToken, message) => {
  const telegram = await startTelegramService();
  onTestFinished(() => telegram.close());
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', telegram.address);
  const config: ChannelConfig = { platform: 'telegram', enabled: true, credentials: { botToken } };
  // Built by hand, because `prepare` always uses the service's valid token.
  const channel = new TelegramChannel(config, () => {}, createTelegramTransport(config));
  // `connect` does not reject for a bad token; the failure shows in the status only.
  await channel.connect();
  expect(channel.getStatus()).toMatchObject({ state: 'error', error: message });
});

test('no error names the token, which is a part of the address', async () => {
  // Nothing is expected to answer at this address, so the download fails with a network error.
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', 'http://127.0.0.1:1');
  const credentials = { botToken: '4242:AAFakeTelegramToken0123456789' };
  const transport = createTelegramTransport({ platform: 'telegram', enabled: true, credentials });
  const failure = await transport.downloadFile('a').catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(Error);
  // The stack is checked as well as the message, since either could repeat the address with the
  // token in it.
  expect(JSON.stringify([String(failure), (failure as Error).stack])).not.toContain('AAFake');
});
