/*
 * Runs the gateway against a played model endpoint and a played Telegram service. A message goes
 * in through telegram.say, the bot asks the model, which hands out the queued replies in turn, and
 * the texts and reactions recorded by the service are compared. The bot works in the background,
 * so the tests poll for the outcome. The gateway keeps its manager in the module, which the tests
 * therefore share: prepare registers a cleanup that stops the bot before the services close.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import { startTelegramService } from '../../../tests/support/telegram-service';
import type { DesktopWindow } from '../../platform/desktop/types';
import { setMainWindow } from '../ipc/main-window';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { summarizeSessions } from '../sessions/conversation-list';
import { deleteConversation } from '../sessions/delete-conversation';
import { saveModels, saveProviders } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { getChannelConfigs, saveChannelConfig } from './channel-config-store';
import {
  applyOptions,
  deleteChannel,
  getManager,
  restartChannel,
  startChannel,
  startChatApps,
  stopChannel,
} from './gateway';

beforeEach(() => {
  // Every change of status is sent to the windows, so there has to be one that accepts it and does
  // nothing.
  const sink: Partial<DesktopWindow> = { send: () => {}, sendGrowing: () => {}, isDestroyed: () => false };
  setMainWindow(sink as DesktopWindow);
});

async function prepare() {
  const [model, telegram] = [await startModelEndpoint(), await startTelegramService()];
  // Has to be set before the vault opens, because that is when the bot starts and connects.
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', telegram.address);
  const { providers, models } = modelSettings(model);
  saveProviders(providers);
  saveModels(models);
  const credentials = { botToken: telegram.token };
  const options = { allowedChatIds: ['7', '8'] };
  saveChannelConfig('telegram', { platform: 'telegram', enabled: true, credentials, options });
  // Both change whenever a vault opens. The object returned below wraps them in functions, which
  // read the newest value; a plain copy would keep the empty stop.
  let stop = async () => {};
  let vault = '';
  // Opens the same vault again, as after a restart of the program, while open makes a new one.
  const reopen = () => {
    setVaultPath(vault);
    stop = startChatApps();
  };
  const open = () => {
    vault = makeVault();
    reopen();
  };
  // Stopping comes first, or the bot would see its services vanish and begin to retry.
  onTestFinished(async () => {
    await stop();
    await telegram.close();
    await model.close();
  });
  open();
  return {
    model,
    telegram,
    open,
    reopen,
    vault: () => vault,
    stop: () => stop(),
    answers: () => telegram.texts(),
  };
}

const INTERRUPTED = '⚠️ The answer was interrupted. Please send your message again later.';

const titles = async () => (await summarizeSessions()).map(({ summary }) => summary.name);

test('two quick first messages share a conversation, whose turns stay apart', async () => {
  const { model, telegram, answers } = await prepare();
  // The first message uses two replies, because the tool call leads to a second request. If the
  // turns overlapped, the second message would get the code block.
  model.reply(
    { text: 'I look.', toolCalls: [{ name: 'list_files', args: { path: '.' } }] },
    '```\nnothing\n```',
  );
  model.reply('Second.');
  telegram.say('First?');
  telegram.say('Second?');
  await expect.poll(answers).toEqual(['I look.\n\n<pre>\nnothing\n</pre>', 'Second.']);
  expect(await titles()).toEqual(['Telegram · ada']);
  // Both messages are marked as seen before either is answered.
  await expect.poll(() => telegram.reactions()).toEqual(['🤔', '🤔', '🎉', '🎉']);
  const [asked] = model.requests;
  expect(asked?.tools).not.toContain('ask_user');
  // The guide stands before the question, which has to end the text.
  expect(asked?.messages.at(-1)?.text).toMatch(/# outputChannel[^]*<mg-choices>[^]*First\?$/);
});

test('"/new" is obeyed at once, and the answer under way still comes', async () => {
  const { model, telegram, answers } = await prepare();
  model.reply({ text: ['Slow ', 'answer'], delayMs: 1500 }, 'Fresh');
  telegram.say('Old?');
  // The old question must have reached the model before "/new" is sent, or it might take the reply
  // "Fresh".
  await expect.poll(() => model.openRequests).toBe(1);
  telegram.say('/new');
  telegram.say('New?');
  await expect.poll(answers).toEqual(['🆕 A new conversation has begun', 'Fresh', 'Slow answer']);
  expect(new Set(await titles())).toEqual(new Set(['Telegram · 7', 'Telegram · ada']));
});

test('closing the vault interrupts an answer and says so; the bot runs again in the next vault', async () => {
  const { model, telegram, open, stop, answers } = await prepare();
  // The first reply stays open after "Half". The second message waits for its turn and never
  // reaches the model, so "Whole" is still there for the next vault.
  model.reply({ text: 'Half', ending: 'silence' }, 'Whole');
  telegram.say('Long story?');
  telegram.say('And then?');
  await expect.poll(() => model.openRequests).toBe(1);
  // A request counts as open before its text has been read, so "Half" gets a moment to arrive.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await stop();
  // The first answer keeps what was written, with the notice below. The second has no words yet
  // and consists of the notice alone.
  expect(answers()).toEqual([`Half\n\n${INTERRUPTED}`, INTERRUPTED]);
  expect(telegram.reactions()).not.toContain('🎉');
  open();
  telegram.say('Again?');
  await expect.poll(() => answers().at(-1)).toBe('Whole');
  expect(await titles()).toEqual(['Telegram · ada']);
});

test('a deleted conversation is replaced, a person can stop an answer, and a failure is told', async () => {
  const { model, telegram, answers } = await prepare();
  model.reply(
    'One',
    'Two',
    { text: 'So far', ending: 'silence' },
    { status: 401, body: { error: { message: 'Bad key' } } },
  );
  telegram.say('1');
  await expect.poll(answers).toEqual(['One']);
  const [first] = await summarizeSessions();
  await deleteConversation(first?.summary.id ?? '');
  telegram.say('2');
  await expect.poll(answers).toEqual(['One', 'Two']);
  telegram.say('3');
  await expect.poll(() => model.openRequests).toBe(1);
  await new Promise((resolve) => setTimeout(resolve, 300));
  // A person who stops an answer knows why it ends, so "So far" arrives without a notice, unlike
  // after closing the vault.
  activeChatRuns.abort((await summarizeSessions())[0]?.summary.id ?? '');
  await expect.poll(answers).toEqual(['One', 'Two', 'So far']);
  telegram.say('4');
  await expect.poll(() => answers().at(-1)).toBe('[Error] 401 Unauthorized: Bad key');
  // With the endpoint gone, the connection itself fails, which the chat is told in words.
  await model.close();
  telegram.say('5');
  const offline = '[Error] There is no connection. Check the address and the network.';
  await expect.poll(() => answers().at(-1)).toBe(offline);
});

test('half an answer stands apart from the notice that says why it ends there, also in a code block', async () => {
  const { model, telegram, answers } = await prepare();
  // The connection breaks inside an open code block. The block has to be closed before the notice,
  // or the notice would be shown as code. The pattern allows no parentheses, so an error code in
  // them would fail the test.
  model.reply({ text: 'Try:\n```\nls', ending: 'reset' });
  telegram.say('How?');
  await expect
    .poll(answers, { timeout: 5000 })
    .toEqual([expect.stringMatching(/^Try:\n<pre>\nls\n<\/pre>\n\n\[Error\] \w[^()]*$/)]);
});

test('a chat hears from work that ends without words, and from work that is stopped before the first', async () => {
  const { model, telegram, answers } = await prepare();
  const call = { text: '', toolCalls: [{ name: 'list_files', args: { path: '.' } }] };
  // The last reply sends nothing and stays open, so that "And this" can be stopped before its
  // first word.
  model.reply(call, { text: '' }, { text: '' }, { text: '', ending: 'silence' });
  telegram.say('Save this');
  await expect.poll(answers).toEqual(['The model has finished without an answer in words.']);
  telegram.say('And this');
  await expect.poll(() => model.openRequests).toBe(1);
  activeChatRuns.abort((await summarizeSessions())[0]?.summary.id ?? '');
  // With no words to show, the notice is sent even though a person stopped the answer.
  await expect.poll(() => answers().at(-1)).toBe(INTERRUPTED);
});

test('an answer that is ready during an outage arrives once, and is not asked for again', async () => {
  const { model, telegram, answers, stop, reopen } = await prepare();
  // Telegram takes at most 4096 characters in a message, so no two of these paragraphs fit into
  // one, and each is sent alone.
  const long = ['a', 'b', 'c', 'd'].map((letter) => letter.repeat(2500));
  model.reply(long.join('\n\n'), 'Short.');
  telegram.say('Long story?');
  await expect.poll(answers).toEqual(long.slice(0, 1));
  // The service records a text even when it then breaks the connection. The second paragraph is
  // thus listed four times, three failures and one success, while the first is not sent again.
  telegram.fail('sendMessage', 'reset', 3);
  await expect
    .poll(answers, { timeout: 12_000 })
    .toEqual([long[0], long[1], long[1], long[1], ...long.slice(1)]);
  await expect.poll(() => telegram.reactions()).toEqual(['🤔', '🎉']);

  telegram.fail('sendMessage', 'reset', 3);
  telegram.say('And then?');
  // Stops after the first failed try, so that the answer has to survive until the vault is open
  // again. Two more failures and the success make four.
  await expect.poll(() => answers().filter((text) => text === 'Short.')).toHaveLength(1);
  await stop();
  reopen();
  await expect.poll(() => answers().filter((text) => text === 'Short.'), { timeout: 12_000 }).toHaveLength(4);
  // Two requests with tools for two questions: the kept answer was sent without asking the model
  // again.
  expect(model.requests.filter(({ tools }) => tools.length > 0)).toHaveLength(2);
}, 30_000);

test('a message that was answered while the disk was away is not answered again', async () => {
  const { model, telegram, answers, vault, stop, reopen } = await prepare();
  model.reply({ text: ['Found', '.'], delayMs: 500 }, 'Hello.');
  telegram.say('Look it up');
  await expect.poll(() => model.openRequests).toBe(1);
  // The folder disappears while the answer is still being written, with half a second between its
  // parts.
  renameSync(vault(), `${vault()}-away`);
  // The second reaction marks the end of the answer, so it ended while nothing could be stored in
  // the vault.
  await expect.poll(() => telegram.reactions()).toHaveLength(2);
  renameSync(`${vault()}-away`, vault());
  await stop();
  reopen();
  telegram.say('Hello');
  // If the first message were taken up again, it would use the reply meant for "Hello".
  await expect.poll(() => answers().slice(1)).toEqual(['Hello.']);
});

// Windows has no mkfifo, which the test needs.
test.skipIf(process.platform === 'win32')('a vault cannot give the bot orders, or make it wait', async () => {
  const { model, telegram, answers, vault, stop, reopen } = await prepare();
  await stop();
  const from = { id: 7, first_name: 'Ada' };
  const message = { message_id: 1, date: 1, chat: { id: 7, type: 'private' }, from, text: 'Run it' };
  // The record names a chat that is on the access list, so the list alone would not keep it from
  // being answered.
  const forged = {
    platform: 'telegram',
    chatId: '7',
    userId: '7',
    messageId: '1',
    timestamp: 1,
    text: 'Run it',
  };
  const folder = join(vault(), '.marigrove/channels');
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, 'unanswered.json'),
    JSON.stringify([{ ...forged, raw: { update_id: 1, message } }]),
  );
  // Opening a named pipe for reading blocks until somebody writes to it. A bot that read its
  // position from here would hang.
  execFileSync('mkfifo', [join(folder, 'telegram-offset.json')]);
  model.reply('Hello.');
  reopen();
  telegram.say('Hello');
  await expect.poll(answers).toEqual(['Hello.']);
  // A single pair of reactions shows that only "Hello" was taken up.
  await expect.poll(() => telegram.reactions()).toEqual(['🤔', '🎉']);
});

test('a new chat that writes while the disk of the vault is away is told so', async () => {
  const { telegram, vault, answers } = await prepare();
  renameSync(vault(), `${vault()}-away`);
  telegram.say('Hello?');
  const told = `[Error] ${vault()} cannot be found. It may have been moved, or its drive is not connected. Nothing in it was changed.`;
  await expect.poll(answers).toEqual([told]);
  // A new conversation cannot be stored either, so the command gets the same notice instead of a
  // confirmation.
  telegram.say('/new');
  await expect.poll(answers).toEqual([told, told]);
  renameSync(`${vault()}-away`, vault());
});

test('a bot that could not connect is started again, until it connects', async () => {
  const { telegram, stop, open } = await prepare();
  await stop();
  // The check of the token fails at the start, and nobody starts the bot by hand afterwards: the
  // retry of the gateway has to do it.
  telegram.refuse('getMe', {});
  open();
  await expect.poll(() => getManager().getStatus('telegram').state).toBe('error');
  await expect.poll(() => getManager().getStatus('telegram').state).toBe('connected');
  // Takes effect on the running bot, without a restart and without being stored.
  applyOptions('telegram', { allowedChatIds: [] });
  telegram.say('Me?');
  await expect.poll(() => telegram.texts().at(-1)).toContain('You may not use this bot yet');
});

const stateOf = () => getManager().getStatus('telegram').state;

test('start and stop set the switch for the next start, and the last click counts', async () => {
  const { telegram, stop, open } = await prepare();
  await expect.poll(stateOf).toBe('connected');
  const stored = getChannelConfigs().telegram;
  // The start now hangs while connecting. The stop has to end it, or the next Promise.all would
  // not settle.
  telegram.fail('getMe', 'silence');
  const started = startChannel('telegram');
  await expect.poll(stateOf).toBe('connecting');
  await Promise.all([started, stopChannel('telegram')]);
  // Only the switch differs from the stored record; token and access list stay.
  expect([stateOf(), getChannelConfigs().telegram]).toEqual(['disconnected', { ...stored, enabled: false }]);
  // None of the three waits for the one before, and the state and the switch both have to follow
  // the last.
  await Promise.all([startChannel('telegram'), stopChannel('telegram'), startChannel('telegram')]);
  expect([stateOf(), getChannelConfigs().telegram]).toEqual(['connected', stored]);
  await stop();
  open();
  await expect.poll(stateOf).toBe('connected');
});

test('a restart takes the new token', async () => {
  const { telegram, model } = await prepare();
  await expect.poll(stateOf).toBe('connected');
  // A second service with its own address and token shows which bot is connected after the
  // restart.
  const next = await startTelegramService();
  onTestFinished(() => next.close());
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', next.address);
  saveChannelConfig('telegram', { ...getChannelConfigs().telegram!, credentials: { botToken: next.token } });
  await restartChannel('telegram');
  model.reply('Here.');
  telegram.say('Old one?');
  next.say('New one?');
  await expect.poll(next.texts).toEqual(['Here.']);
  // The old service has a message waiting, but nobody fetches it any more.
  expect(telegram.texts()).toEqual([]);
});

test('a deleted bot stops at once, also one that waits for its next try, and answers nobody later', async () => {
  const { telegram, model, stop, open } = await prepare();
  telegram.fail('sendMessage', 'reset', 3);
  model.reply('Late.');
  telegram.say('Hello?');
  // Three failures use up the tries of one round, and the bot now waits for the next.
  await expect.poll(telegram.texts, { timeout: 9000 }).toHaveLength(3); // the answer is kept until it can be sent
  const stored = getChannelConfigs().telegram!;
  await deleteChannel('telegram');
  expect([stateOf(), getChannelConfigs()]).toEqual(['disconnected', {}]);
  await stop();
  open();
  // Said while no bot is running, so it waits at the service until the later one connects.
  telegram.say('Still there?');
  saveChannelConfig('telegram', stored); // another bot, set up later
  await startChannel('telegram');
  model.reply('Now.');
  // Skips the three failed tries. "Late." must not follow them, because the answers owed were
  // forgotten together with the bot.
  await expect.poll(() => telegram.texts().slice(3)).toEqual(['Now.']);
}, 20_000);
