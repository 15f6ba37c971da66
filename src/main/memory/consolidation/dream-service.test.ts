/*
 * Drives consolidation runs against a played model endpoint and judges them by the requests it
 * received, the stored memories and the files on disk. Most tests open a vault with all phases on,
 * queue messages with `say`, set a reply for one kind of prompt, then start a run and count the
 * requests with `asked`. Replies given as functions change the store or the settings while a
 * request is under way, which is how the races are played. Timers, schedules and restarts are
 * tested as triggers of the same run. The last test calls the functions that build the prompt and
 * parse the answer directly.
 */
import { readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';

import { startModelEndpoint, type ModelEndpoint } from '../../../../tests/support/model-endpoint';
import { modelSettings } from '../../../../tests/support/model-settings';
import { ask, memoryItem, openMemory, playEmbeddings } from '../../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../../shared/ipc-channels';
import { estimateTokens } from '../../../shared/tokens';
import { appFolders } from '../../app-folders';
import { deleteConversation } from '../../sessions/delete-conversation';
import { MarigroveSessionManager } from '../../sessions/session-manager';
import { getModels, getProviders, saveModels, saveProviders } from '../../settings/config-store';
import { getMemorySystemConfig, setMemorySystemConfig } from '../memory-settings';
import { bumpRecall, getMemorySummaries, memoryPathOf } from '../store/memory-db';
import { whenUnlocked } from '../store/when-unlocked';
import {
  buildRemPrompt,
  dreamFullRun,
  isDreamRunning,
  notifyMemoryAdded,
  notifyUserActive,
  parseRemSummaries,
} from './dream-service';
import {
  getConsolidationTime,
  pushExtractTurns,
  setConsolidationTime,
  type UnreadTurn,
} from './extract-buffer';

/**
 * Both patterns are anchored to the first words of the system prompts in `dream-service.ts`. If
 * those words change there, `asked` counts nothing here.
 */
const EXTRACT = /^你是记忆抽取助手/;
const REM = /^你是记忆整合助手/;
const HOUR_MS = 3_600_000;

let model: ModelEndpoint;
beforeEach(async () => {
  model = await startModelEndpoint();
  const { providers, models } = modelSettings(model);
  saveProviders(providers);
  saveModels(models);
  // Vitest calls the returned function after the test, so each test has its own endpoint and its
  // own list of requests.
  return () => model.close();
});

/**
 * Switches on all three phases, because a phase that is off returns as skipped before it asks the
 * model.
 */
async function openDreaming() {
  const memory = await openMemory('embedding');
  const config = getMemorySystemConfig();
  const { extract, rem, deep } = config.dream;
  for (const phase of [extract, rem, deep]) phase.enabled = true;
  setMemorySystemConfig(config);
  return memory;
}

/**
 * Puts a user message straight into the buffer of unread messages, without a chat. `more` can move
 * its time or tie it to a conversation, which decides whether it counts as forgotten later.
 */
const say = (content: string, more: Partial<UnreadTurn> = {}) =>
  pushExtractTurns([{ role: 'user', content, saidAt: Date.now(), ...more }]);
const answerSummary = (category: string) => JSON.stringify([{ category, summary: 'Facts.' }]);
/**
 * Counts all requests of one kind since the test began, unless the test empties the list itself.
 */
const asked = (kind: RegExp) => model.requests.filter(({ system }) => kind.test(system)).length;
const answer = (...statements: [category: string, content: string][]) =>
  JSON.stringify(statements.map(([category, content]) => ({ category, content })));

test('a run extracts, summarises and tidies up; a quiet day asks no model', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('off', 'Hates tea', { enabled: false }));
  say('I moved to Munich.');
  // Only the first of the three statements is stored. The second repeats a memory that exists
  // although it is switched off, and the third does not get into the list.
  model.replyTo(EXTRACT, answer(['preference', 'Lives in Munich'], ['general', 'Hates tea'], ['odd', 'x']));
  model.replyTo(REM, '```json\n[{"category":"preference","summary":"Munich."}]\n```');

  // The channel returns a flatter report than `dreamFullRun`: the governance counts stand directly
  // under `deep`.
  expect(await ask(CHANNELS.MEMORY_DREAM_RUN)).toEqual({
    extract: { extracted: 1, skipped: false },
    rem: { summaries: 1, skipped: false },
    deep: { archived: 0, promoted: 0, conflicts: 0, aggregates: true },
  });
  // Extracting the same text again must not switch a disabled memory back on.
  expect(memory.entry('off')?.enabled).toBe(false);
  const items = await ask(CHANNELS.MEMORY_LIST);
  expect(items.map(({ content, source }) => [content, source])).toEqual([
    ['Lives in Munich', 'dream-extract'],
    ['Hates tea', 'user'],
  ]);
  expect(getMemorySummaries(memory.db)).toMatchObject([{ summary: 'Munich.', entryIds: [items[0]?.id] }]);
  expect(memory.read('USER.md')).toContain('- Lives in Munich\n');

  // No unread message is left and no category has changed since its summary, so both counts stay
  // at 1.
  const quiet = await dreamFullRun({ isTriggered: true });
  expect([quiet.extract.skipped, quiet.rem.skipped, asked(EXTRACT), asked(REM)]).toEqual([true, true, 1, 1]);
  // Editing a memory drops the summary that was built on it, so the next automatic run has to
  // summarise the category again.
  await ask(CHANNELS.MEMORY_UPDATE, items[0]?.id ?? '', { content: 'Lives in Bonn' });
  expect(getMemorySummaries(memory.db)).toEqual([]);
  await dreamFullRun({ isTriggered: true });
  expect(asked(REM)).toBe(2);
  await ask(CHANNELS.MEMORY_DREAM_RUN);
  expect(asked(REM)).toBe(3); // a run by hand takes all
});

test.each<[string, () => Promise<unknown>]>([
  ['deleted', () => ask(CHANNELS.MEMORY_DELETE, 'city')],
  ['corrected', () => ask(CHANNELS.MEMORY_UPDATE, 'city', { content: 'Lives in Bonn' })],
  ['switched off', () => ask(CHANNELS.MEMORY_TOGGLE, 'city')],
])(
  'what was said before a memory is %s is not read any more, and what is said later is',
  async (_, forget) => {
    await openDreaming();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('city', 'Lives in Munich'));
    // Forgets the memory after the messages have been taken but before the answer is stored, so
    // `isForgotten` has to stop the run.
    model.replyTo(EXTRACT, async () => {
      if (asked(EXTRACT) === 1) await forget();
      // The second statement words the same fact differently, so a comparison with the forgotten
      // text alone could not hold it back.
      return answer(['general', 'Lives in Munich'], ['general', 'Is at home in Munich']);
    });
    say('I moved to Munich.');
    // The first run asks the model and discards its answer. The second finds the returned message
    // older than the forgetting and ends without a request. Both report the same, so only the
    // count below tells them apart.
    for (let run = 0; run < 2; run++)
      expect((await dreamFullRun()).extract).toEqual({ extracted: 0, skipped: true });
    expect(asked(EXTRACT)).toBe(1);
    // An hour ahead, so that the message is later than the forgetting beyond doubt.
    say('I am back in Munich.', { saidAt: Date.now() + HOUR_MS });
    expect((await dreamFullRun()).extract.skipped).toBe(false);
    const { question } = model.requests.findLast(({ system }) => EXTRACT.test(system)) ?? {};
    expect(question).toContain('I am back');
    expect(question).not.toContain('I moved');
  },
);

/**
 * Edits the store file through a connection of its own, while the vault is closed. The `WHERE` is
 * appended here, so the statement passed in must end before it.
 */
const changeMark = (sql: string) => (path: string) =>
  new Database(path).exec(`${sql} WHERE key = 'forgotten_at'`).close();

test.each<[string, (path: string) => unknown]>([
  ['was lost', (path) => rmSync(path)],
  ['does not tell when something was forgotten', changeMark('DELETE FROM schema_version')],
  [
    'comes from a computer whose clock is ahead',
    changeMark(`UPDATE schema_version SET value = ${Date.now() + HOUR_MS}`),
  ],
])(
  'what was said before is not read any more when the store %s, and what is said later is',
  async (_, change) => {
    const memory = await openDreaming();
    say('I moved to Munich.');
    await memory.reopen(() => change(memoryPathOf(memory.vault)));
    await dreamFullRun();
    // Without a usable time of forgetting, everything said before the store was opened counts as
    // forgotten.
    expect(asked(EXTRACT)).toBe(0);
    // With the clock ahead, the stored time still lies an hour in the future. This message must be
    // read all the same, so that time cannot be compared as it stands.
    say('I have a cat.');
    await dreamFullRun();
    expect(asked(EXTRACT)).toBe(1);
  },
);

test('what was forgotten is not read either when the store of another computer, which does not know of it, takes its place', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('city', 'Lives in Munich'));
  say('I moved to Munich.');
  await ask(CHANNELS.MEMORY_DELETE, 'city');
  // A time of 1 lies far before the message, so by this store nothing was forgotten after it. The
  // deletion has to be known from somewhere else.
  await memory.reopen(() => changeMark('UPDATE schema_version SET value = 1')(memoryPathOf(memory.vault)));
  await dreamFullRun();
  expect(asked(EXTRACT)).toBe(0);
});

test('what is said while memory is switched off is never extracted', async () => {
  await openDreaming();
  const config = getMemorySystemConfig();
  setMemorySystemConfig({ ...config, enabled: false });
  say('I moved to Munich.');
  // Memory is on again before the run, so the count of 0 shows that the message was dropped when
  // it was said, not that the run was skipped.
  setMemorySystemConfig(config);
  await dreamFullRun();
  expect(asked(EXTRACT)).toBe(0);
});

test('the extraction is told what is remembered, newest text first, and the day of each message', async () => {
  await openDreaming();
  const remember = (id: string, content: string, updatedAt: number) =>
    ask(CHANNELS.MEMORY_CREATE, memoryItem(id, content, { updatedAt }));
  await remember('old', 'Is a vegetarian', 1000);
  await remember('new', 'Eats meat again', 2000);
  await ask(CHANNELS.MEMORY_UPDATE, 'old', { category: 'preference' }); // its text is as old as before
  // The two times are two hours apart but on either side of midnight, so each message gets a
  // heading with its own day. Month 11 is December.
  const days = [new Date(2099, 11, 28, 23), new Date(2099, 11, 29, 1)];
  for (const day of days) say('See Dr Weiss', { saidAt: Number(day) });
  await dreamFullRun();
  expect(model.requests.find(({ system }) => EXTRACT.test(system))?.question).toContain(`对话：
[2099-12-28, Monday]
用户: See Dr Weiss
[2099-12-29, Tuesday]
用户: See Dr Weiss

已经记住的内容（最新的在前）：
- Eats meat again
- Is a vegetarian

抽取规则`);
});

test.each(['memory', 'extraction'])(
  'what the model is just reading is not remembered once the %s is switched off, nor after it is on again',
  async (what) => {
    await openDreaming();
    const config = getMemorySystemConfig();
    const { dream } = config;
    const off =
      what === 'memory'
        ? { ...config, enabled: false }
        : { ...config, dream: { ...dream, extract: { ...dream.extract, enabled: false } } };
    say('I moved to Munich.');
    // The settings are the same again when the answer arrives, so looking at them only then would
    // not reveal that they were off in between.
    model.replyTo(EXTRACT, async () => {
      await ask(CHANNELS.MEMORY_SET_CONFIG, off);
      await ask(CHANNELS.MEMORY_SET_CONFIG, config);
      return answer(['general', 'Lives in Munich']);
    });
    // The second run shows that the message was not put back for another try: the count stays at
    // 1.
    for (let run = 0; run < 2; run++) await dreamFullRun();
    expect([asked(EXTRACT), await ask(CHANNELS.MEMORY_LIST)]).toEqual([1, []]);
  },
);

test('another vault opens at once, and with its memory, while extracted memories wait for a silent endpoint', async () => {
  const endpoint = await playEmbeddings();
  // Added to the stored lists instead of replacing them, because this test needs a chat model as
  // well as the played embedding model.
  saveProviders([...getProviders(), ...modelSettings(model).providers]);
  saveModels([...getModels(), ...modelSettings(model).models]);
  // This promise never settles, so a request for an embedding stays open until the run is aborted.
  endpoint.hold = new Promise(() => {});
  const memory = await openDreaming();
  setMemorySystemConfig({ ...getMemorySystemConfig(), embeddingModelId: 'words' });
  say('Much about me.');
  const facts = Array.from({ length: 8 }, (_, number) => `Fact ${number}`);
  model.replyTo(EXTRACT, answer(...facts.map((fact): [string, string] => ['general', fact])));
  const run = dreamFullRun();
  // One of eight facts is in the list, so the vault is closed in the middle of the loop that saves
  // them.
  await expect.poll(() => ask(CHANNELS.MEMORY_LIST)).toHaveLength(1);
  const started = performance.now();
  // Not awaited yet, so that the other vault is opened while this one is still closing.
  const closing = memory.close();
  const other = await openMemory('words'); // which does not wait for the one before
  await closing;
  expect(performance.now() - started).toBeLessThan(2000);
  await run;
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  expect(other.entry('tea')?.content).toBe('Likes tea');
  await other.close();
  await memory.reopen();
  endpoint.hold = undefined;
  await dreamFullRun(); // the rest is not lost
  // Eight and not nine: the aborted run put its message back, and the next one recognises the fact
  // that was already saved.
  expect(await ask(CHANNELS.MEMORY_LIST)).toHaveLength(8);
});

test('a run that starts by itself sends at most 16,000 tokens, and leaves older messages for the next', async () => {
  const memory = await openDreaming();
  const long = (text: string) => `${text} ${'words '.repeat(600)}`;
  // 60 memories of 600 words each are far more than the 7500 tokens that a prompt of an automatic
  // run may hold.
  const items = Array.from({ length: 60 }, (_, number) => memoryItem(`m${number}`, long(`Fact ${number}`)));
  await ask(CHANNELS.MEMORY_BULK_CREATE, items);
  // Twelve long messages do not fit at once either: up to a quarter of the prompt goes to what is
  // already remembered, and the newest messages fill the rest.
  for (let number = 0; number < 12; number++) say(long(`Turn ${number}.`));
  model.replyTo(EXTRACT, '[]');
  model.replyTo(REM, answerSummary('general'));
  const sent = async () => {
    // Emptied before each run, so that the result covers this run alone.
    model.requests.length = 0;
    await dreamFullRun({ isTriggered: true });
    const prompts = model.requests.filter(({ system }) => system); // the others are embeddings
    return prompts.map(({ system, question }) => estimateTokens(system + question));
  };
  const first = await sent();
  expect(first).toHaveLength(2);
  expect(first[0]! + first[1]!).toBeLessThan(16_000);
  expect(await sent()).toHaveLength(1); // the rest of the messages; the summary is still current
  // The oldest message comes last, since `newestTurns` fills the prompt from the newest one
  // backwards.
  expect(model.requests.at(-1)?.question).toContain('Turn 0.');
  expect(await sent()).toEqual([]);
  // A new memory changes its category, which makes one summary due again. There is nothing left to
  // extract.
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('new', 'Likes tea', { updatedAt: Date.now() }));
  expect(await sent()).toHaveLength(1);
  expect(memory.notes().length).toBeGreaterThan(60);
});

test('a memory that was of use five times is pinned, also in its note', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea', { category: 'preference' }));
  const recall = () => whenUnlocked(() => bumpRecall(memory.db, 'tea', Date.now()));
  for (let count = 1; count <= 4; count++) await recall();
  // Checks both sides of the limit: four recalls promote nothing, the fifth promotes the memory.
  expect((await dreamFullRun()).deep.governance.promoted).toBe(0);
  await recall();
  expect((await dreamFullRun()).deep.governance.promoted).toBe(1);
  expect(memory.entry('tea')).toMatchObject({ state: 'pinned', layer: 'pinned', score: 0.6 });
  expect(memory.notes().map(memory.read)).toContainEqual(expect.stringContaining('state: pinned\n'));
});

test('a category that the model leaves out is asked for once, also when another vault was open in between', async () => {
  const memory = await openDreaming();
  // An empty answer stores no summary, so the category still counts as changed. Only the hash of
  // the answered prompt keeps it from being sent again.
  model.replyTo(REM, '[]');
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  await dreamFullRun({ isTriggered: true });
  await memory.reopen(async () => {
    const other = await openDreaming();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('coffee', 'Likes coffee'));
    await dreamFullRun({ isTriggered: true });
    await other.close();
  });
  await dreamFullRun({ isTriggered: true });
  // One request for each vault. The hash is kept in the store of its vault, so the run in the
  // other one does not overwrite it.
  expect(asked(REM)).toBe(2);
});

test('a memory that is deleted during the summary is not kept in it', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('debts', 'Owes Ada money', { category: 'preference' }));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea', { category: 'todo' }));
  // Three summaries come back and one is kept: the memory of `preference` is deleted by now, and
  // `money` is a category without memories.
  model.replyTo(REM, async () => {
    await ask(CHANNELS.MEMORY_DELETE, 'debts');
    return JSON.stringify(
      ['preference', 'todo', 'money'].map((category) => ({ category, summary: 'Owes.' })),
    );
  });
  expect((await dreamFullRun()).rem).toEqual({ summaries: 1, skipped: false });
  expect(getMemorySummaries(memory.db).map(({ category }) => category)).toEqual(['todo']);
});

test('a run by hand says why the model was not asked', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  model.replyTo(REM, { status: 401, body: 'Wrong key sk-0123456789' });
  // The report carries the status and the text of the endpoint, with the key in that text masked.
  expect(await ask(CHANNELS.MEMORY_DREAM_RUN)).toEqual({
    error: expect.stringMatching(/^401.*key sk-\*\*\*$/),
  });
  expect(memory.read('INDEX.md')).toContain('Likes tea'); // the rest of the run has taken place
});

test('what was said is kept while the model is out of reach, and used up by a refusal', async () => {
  await openDreaming();
  say('I moved to Munich.');
  const loginPage = { status: 200, body: '<!DOCTYPE html><title>Welcome to our hotel</title>' };
  // The first two answers do not count as coming from a model, so the message is put back and
  // asked about again. The 403 is a refusal and uses it up, which is why the fourth run sends
  // nothing.
  for (const answered of [{ status: 501 }, loginPage, { status: 403 }]) {
    model.replyTo(EXTRACT, answered);
    expect((await dreamFullRun()).extract.skipped).toBe(true);
  }
  expect(asked(EXTRACT)).toBe(3);
  await dreamFullRun();
  expect(asked(EXTRACT)).toBe(3);
});

test('a long talk is cut to what the model can take, and a run of no entries asks nothing', async () => {
  await openDreaming();
  const config = getMemorySystemConfig();
  setMemorySystemConfig({
    ...config,
    dream: { ...config.dream, extract: { enabled: true, maxEntriesPerRun: 0 } },
  });
  // `newestTurns` keeps `last`, stops at the huge message and never gets to `first`, although that
  // one would fit. Going on would leave a gap in the talk.
  for (const content of ['first', 'words '.repeat(50_000), 'last']) say(content);
  await dreamFullRun();
  expect(asked(EXTRACT)).toBe(0);
  setMemorySystemConfig(config);
  await dreamFullRun();
  const question = model.requests.find(({ system }) => EXTRACT.test(system))?.question ?? '';
  expect(question).toMatch(/对话：\n\[.*\n用户: last\n\n抽取规则/);
});

test('twenty new memories start a run, and a pause does', async () => {
  await openDreaming();
  // Only these two functions are faked, so that `setImmediate` and the requests to the endpoint go
  // on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    say('I moved to Munich.');
    notifyMemoryAdded(19);
    await new Promise(setImmediate);
    expect(asked(EXTRACT)).toBe(0);
    notifyUserActive();
    // The second call restarts the timer after 9 minutes. Another 9 make 18 in all, but the pause
    // is only 9 minutes long; one more minute completes the ten that start a run.
    vi.advanceTimersByTime(9 * 60_000);
    notifyUserActive();
    vi.advanceTimersByTime(9 * 60_000);
    expect(asked(EXTRACT)).toBe(0);
    vi.advanceTimersByTime(60_000);
  } finally {
    vi.useRealTimers();
  }
  await expect.poll(() => asked(EXTRACT)).toBe(1);
  say('I moved to Bonn.');
  await expect
    .poll(() => {
      // Repeated in each poll, because a refused start sets the counter back to 0 as well, and
      // nothing tries again by itself.
      notifyMemoryAdded(20); // is refused while the first run is ending
      return asked(EXTRACT);
    })
    .toBe(2);
});

/** Starts the program again at this time, and lets a minute pass, after which it makes up for what it has missed. */
async function restartAt(
  now: number,
  memory: Awaited<ReturnType<typeof openDreaming>>,
  meanwhile?: () => void,
) {
  const log = () => readFileSync(join(appFolders().logs, 'main.log'), 'utf8');
  // This is one more than the number of starts, which does not matter because only two results are
  // compared.
  const countStarts = () => log().split('dream cron scheduler started').length;
  let before = 0;
  // `Date` is faked too, since the time of the start decides whether a scheduled run was missed.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now });
  try {
    await memory.reopen(() => {
      before = countStarts();
      meanwhile?.();
    });
    await expect.poll(countStarts).toBe(before + 1); // from here on the minute counts
    // Passes the 30 seconds that `catchUpSoon` waits. The run starts at the faked time and goes on
    // after the timers are real again.
    vi.advanceTimersByTime(60_000);
  } finally {
    vi.useRealTimers();
  }
}

test('what was said before the program ended is read after the next start, unless its conversation is deleted', async () => {
  const memory = await openDreaming();
  const [kept, gone, deletedElsewhere] = await Promise.all(
    Array.from({ length: 3 }, async () => {
      const session = await MarigroveSessionManager.create(memory.vault);
      session.appendUserMessage('Hello');
      return session;
    }),
  );
  say('I moved to Munich.', { conversationId: kept?.getSessionId() });
  say('I owe Ada money.', { conversationId: gone?.getSessionId() });
  say('I am ill.', { conversationId: deletedElsewhere?.getSessionId() });
  const file = join(appFolders().data, 'unread-messages.json');
  await expect.poll(() => readFileSync(file, 'utf8')).toContain('I am ill.'); // also after a kill
  // Only the owner may read or write the file, as it holds what was said in conversations.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  await deleteConversation(gone?.getSessionId() ?? '');
  await expect.poll(() => readFileSync(file, 'utf8')).not.toContain('Ada');

  // This session file vanishes while the vault is closed, so no deletion is reported. The message
  // has to be dropped because its conversation is not found at the next start.
  await restartAt(Date.now(), memory, () => rmSync(deletedElsewhere?.getSessionFile() ?? ''));
  await expect.poll(() => asked(EXTRACT)).toBe(1);
  const question = model.requests.find(({ system }) => EXTRACT.test(system))?.question;
  // The pattern leaves room for a single message between the heading of the day and the rules, so
  // neither of the other two was sent.
  expect(question).toMatch(/对话：\n\[.*\n用户: I moved to Munich\.\n\n抽取规则/);
  await expect.poll(() => readFileSync(file, 'utf8')).not.toContain('Munich');
});

test('a vault that was moved still has its unread messages', async () => {
  const memory = await openDreaming();
  const session = await MarigroveSessionManager.create(memory.vault);
  session.appendUserMessage('I moved to Munich.');
  say('I moved to Munich.', { conversationId: session.getSessionId() });
  await memory.close();
  // The folder has a new path when it is opened again, so unread messages cannot be bound to the
  // old one.
  renameSync(memory.vault, `${memory.vault}-moved`);
  await openMemory('embedding', `${memory.vault}-moved`);
  await dreamFullRun();
  expect(asked(EXTRACT)).toBe(1);
});

test('what a model says about a conversation that is deleted meanwhile is not stored', async () => {
  const memory = await openDreaming();
  const session = await MarigroveSessionManager.create(memory.vault);
  session.appendUserMessage('I owe Ada money.');
  say('I owe Ada money.', { conversationId: session.getSessionId() });
  // The conversation is deleted while the model is reading it. The answer then counts as
  // forgotten, and nothing of it is saved.
  model.replyTo(EXTRACT, async () => {
    await deleteConversation(session.getSessionId());
    return answer(['general', 'Owes Ada money']);
  });
  expect((await dreamFullRun()).extract).toEqual({ extracted: 0, skipped: true });
  expect(await ask(CHANNELS.MEMORY_LIST)).toEqual([]);
});

test('a night during which the program was not running is made up for, once', async () => {
  const memory = await openDreaming();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  model.replyTo(REM, answerSummary('general'));
  const evening = new Date(2027, 0, 5, 20).getTime();
  setConsolidationTime(evening);
  await restartAt(evening + HOUR_MS, memory);
  // `dreamFullRun` sets `run` before it first waits, so a run that had been triggered would
  // already show here. Between 20:00 and 21:00 no scheduled time has passed.
  expect([isDreamRunning(), getConsolidationTime()]).toEqual([false, evening]);
  // It is 8:00 the next morning, and the nightly time has passed since the last consolidation.
  await restartAt(evening + 12 * HOUR_MS, memory);
  await expect.poll(() => asked(REM)).toBe(1);
  // The run notes the time at which it began, about 30 seconds after the faked start. The restart
  // at 9:00 therefore finds nothing missed.
  await expect.poll(getConsolidationTime).toBeGreaterThan(evening + 12 * HOUR_MS);
  await restartAt(evening + 13 * HOUR_MS, memory);
  expect(isDreamRunning()).toBe(false);
});

test('a schedule holds as soon as it is set, and no longer than it is on', async () => {
  await openDreaming();
  const config = getMemorySystemConfig();
  const { dream } = config;
  const setSchedule = (enabled: boolean, scheduleCron: string) =>
    ask(CHANNELS.MEMORY_SET_CONFIG, {
      ...config,
      enabled,
      dream: { ...dream, deep: { ...dream.deep, scheduleCron } },
    });
  say('I moved to Munich.');
  // An invalid expression is logged and ignored. It must not keep the next one from taking effect.
  await setSchedule(true, 'every now and then');
  // Six fields include seconds, so this schedule fires every second.
  await setSchedule(true, '* * * * * *');
  await expect.poll(() => asked(EXTRACT)).toBe(1);
  await setSchedule(false, '* * * * * *');
  await setSchedule(true, '');
  // Said while memory is on again, otherwise the message would be dropped and the count below
  // would prove nothing.
  say('I moved to Bonn.');
  // Longer than the second between two ticks, so a job left over from the old schedule would have
  // fired by now.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(asked(EXTRACT)).toBe(1);
});

test('the summaries of a model are matched with the memories of their category', () => {
  const entry = (id: string) => ({ id, category: 'preference', content: `Likes ${id}` });
  const byCategory = new Map([
    ['preference', [entry('a'), entry('b')]],
    ['todo', []],
  ]);
  expect(buildRemPrompt(byCategory)).toContain(
    '。\n\n### preference\n1. Likes a\n2. Likes b\n\n每个类别中最新的条目在前',
  );
  // The first summary is trimmed, the second has a category without known memories and so gets no
  // ids, and the third is skipped because it names no category.
  const summaries =
    '[{"category":"preference","summary":" s "},{"category":"x","summary":"t"},{"summary":"u"}]';
  expect(parseRemSummaries(`Here: ${summaries}.`, byCategory)).toEqual([
    { category: 'preference', summary: 's', entryIds: ['a', 'b'] },
    { category: 'x', summary: 't', entryIds: [] },
  ]);
  expect(parseRemSummaries('[broken', byCategory)).toEqual([]);
});
