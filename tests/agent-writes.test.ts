/*
 * Runs the app with a scripted model and checks on disk what the agent's writes do to notes that
 * people, other conversations, tasks or sub-agents have changed or moved meanwhile. The model's
 * answers are either queued for the next requests or computed from the latest tool result, so that
 * it can read a note and try again after a refusal. The tests then compare the files in the vault
 * with what each writer meant to add, and the tool results with the expected refusals.
 */
import { appendFileSync, existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { startChatting, startConversation } from './support/conversation';
import type { Answer } from './support/model/answer';
import type { ModelRequest } from './support/model/request';
import { startTelegramService } from './support/telegram-service';

test('the agent writes over no line that a person has added meanwhile, and brings earlier texts back', async () => {
  const { model, app, vault } = await startChatting();
  const talk = await startConversation(app);
  const essay = join(vault, 'Essay.md');
  // Has the model call one tool and returns that tool's result. The result reaches the model with
  // the request that "Done." answers, so it is the last one of the newest request.
  const call = async (name: string, args: object) => {
    model.reply({ toolCalls: [{ name, args: { ...args } }] }, 'Done.');
    expect(await talk.say(name)).toBeUndefined();
    return JSON.parse(model.requests.at(-1)?.toolResults.at(-1) ?? '');
  };
  const write = (content: string) => call('write_file', { path: 'Essay.md', content });

  await write('Part one.');
  // No reading is needed here: the note still holds just what the agent wrote itself. The text
  // replaced, "Part one.", goes to the backups.
  expect(await write('Part one. Part two.')).toMatchObject({ backedUp: true });
  // The refusal below must not depend on memory alone: after the restart the app still has to
  // notice that the note differs from what the agent last wrote.
  await app.restart();
  appendFileSync(essay, ' Mine.');
  const refused = expect.stringContaining('Read it first');
  expect(await write('Part one. Part two. Part three.')).toEqual({ error: refused });
  expect(await call('read_note_content', { path: 'Essay.md' })).toEqual({
    content: 'Part one. Part two. Mine.',
  });
  // The same agent may replace the text now, because it has read the note with the added words.
  expect(await write('All parts. Mine.')).toMatchObject({ backedUp: true });
  expect(readFileSync(essay, 'utf8')).toBe('All parts. Mine.');

  const { matches } = await call('glob', { pattern: '.marigrove/backups/*Essay*' });
  // One backup for each write that replaced a text: "Part one." and "Part one. Part two. Mine."
  // The first write had nothing to replace, and the refused one left no backup. The newest comes
  // first.
  expect(matches).toHaveLength(2);
  expect(await call('read_note_content', { path: matches[0] })).toEqual({
    content: 'Part one. Part two. Mine.',
  });
});

/** A model that writes a note as if there were none, and reads it only when it is told to. */
const writesAnew =
  (path: string, text: string) =>
  ({ toolResults }: ModelRequest): Answer => {
    // Before any tool result the parsed record is empty, so the model writes its text alone. A
    // refusal has `error` and leads to a reading, whose `content` is then written back with the
    // text below it: "Rain." and "Tea with Ada." become "Rain.\nTea with Ada."
    const { error, content, backedUp } = JSON.parse(toolResults.at(-1) ?? '{}');
    const call = (name: string, args = {}) => ({ toolCalls: [{ name, args: { path, ...args } }] });
    // Compared with undefined and not tested for truth, because `backedUp` is false when a new
    // note is made, and that write has succeeded too.
    if (backedUp !== undefined) return 'Written.';
    return error
      ? call('read_note_content')
      : call('write_file', { content: [content, text].filter(Boolean).join('\n') });
  };

test('a diary keeps what was written in the morning, in another conversation, from the phone and by a task', async () => {
  const telegram = await startTelegramService();
  onTestFinished(() => telegram.close());
  const { model, app, vault } = await startChatting({}, { MARIGROVE_TELEGRAM_ADDRESS: telegram.address });
  const credentials = { botToken: telegram.token };
  const options = { allowedChatIds: ['7'] };
  await app.api('channelsSaveConfig', 'telegram', {
    platform: 'telegram',
    enabled: true,
    credentials,
    options,
  });
  await app.api('channelsStart', 'telegram');
  const diary = () => readFileSync(join(vault, 'Diary.md'), 'utf8');
  const texts = ['Rain.', 'Tea with Ada.', 'Home late.', 'The moon is full.'];
  // Each text has a pattern of its own, so the answer depends on the question and not on which way
  // it came: two from conversations, one from Telegram, one from a task.
  for (const text of texts)
    model.replyTo(new RegExp(`Write my diary: ${text}`), writesAnew('Diary.md', text));

  for (const text of texts.slice(0, 2)) {
    const talk = await startConversation(app);
    expect(await talk.say(`Write my diary: ${text}`)).toBeUndefined();
  }
  expect(diary()).toBe('Rain.\nTea with Ada.');
  telegram.say(`Write my diary: ${texts[2]}`);
  // Also makes sure that the phone's turn is over before the task is planned, so that the lines
  // come in a fixed order.
  await expect.poll(telegram.texts).toEqual(['Written.']);
  const schedule = { kind: 'at' as const, atMs: Date.now() + 1000 };
  await app.api('scheduleCreate', { name: 'Moon', schedule, prompt: `Write my diary: ${texts[3]}` });
  await expect.poll(diary).toBe(texts.join('\n'));

  // This content would wipe out all four lines. The question below has a full stop after "diary"
  // where the patterns have a colon, so the queued replies answer it.
  const write = { name: 'write_file', args: { path: 'Diary.md', content: 'Stars.' } };
  model.reply({ toolCalls: [write] }, 'Written.'); // as small models say also after a refusal
  telegram.say('Write my diary. Stars.');
  // The model claims success, so the app has to add to its reply that nothing was written.
  await expect.poll(() => telegram.texts().at(-1)).toMatch(/^Written\.\n\n.*Nothing was written/);
  expect(diary()).toBe(texts.join('\n'));
});

/** A model that adds a line to a note: it reads it, writes it whole, and reads it again when that is refused. */
const addsLine =
  (line: string, untilAllHaveRead: () => Promise<void>) =>
  async ({ toolResults }: ModelRequest): Promise<Answer> => {
    // The newest result tells the step: none yet or a refusal means read, a text means write, and
    // a result with `path` means that the write went through.
    const newest = toolResults.at(-1) ?? '{}';
    const { path, content } = newest.startsWith('{') ? JSON.parse(newest) : { content: '# Today' }; // no such note
    const call = (name: string, args: object) => ({
      toolCalls: [{ name, args: { path: 'Today.md', ...args } }],
    });
    if (path) return 'Done.';
    if (!content) return call('read_note_content', {});
    // Holds the first write until every writer has read the same state of the note, so that all
    // but one write from an outdated text.
    await untilAllHaveRead();
    return call('write_file', { content: `${content}\n- ${line}` });
  };

/** Lets nobody pass before so many have come. */
function createBarrier(count: number): () => Promise<void> {
  let pass = () => {};
  // The executor runs at once, so `pass` is already the real resolver when the returned function
  // is first called.
  const isFull = new Promise<void>((resolve) => (pass = resolve));
  return () => {
    // Only the call that brings the count to 0 opens the barrier. Later calls go below 0 and get
    // the same resolved promise, so a writer that reads again after a refusal is not held up.
    if (--count === 0) pass();
    return isFull;
  };
}

test('of tasks and sub-agents that add to one new note at the same moment, nobody wipes out another', async () => {
  const { model, app, vault } = await startChatting({ subagentEnabled: true });
  const lines = ['weather', 'news', 'birthdays', 'tasks', 'mail'];
  const readLines = () => readFileSync(join(vault, 'Today.md'), 'utf8').split('\n').toSorted();
  const untilAllHaveRead = createBarrier(lines.length);
  // The tasks must overlap: if they ran one after another, the first would wait at the barrier for
  // readers that never come.
  for (const line of lines) model.replyTo(new RegExp(`^Add the ${line}`), addsLine(line, untilAllHaveRead));
  for (const name of lines) {
    const schedule = { kind: 'at' as const, atMs: Date.now() + 1500 };
    await app.api('scheduleCreate', { name, schedule, prompt: `Add the ${name}` });
  }
  const jobs = async () => (await app.api('scheduleList')).map(({ status }) => status);
  await expect.poll(jobs).toEqual(lines.map(() => 'done'));
  // Sorted on both sides, because it is open which writer comes first. A lost line or a doubled
  // heading would still show.
  expect(readLines()).toEqual(['# Today', ...lines.map((line) => `- ${line}`)].toSorted());

  const talk = await startConversation(app);
  const more = ['dinner', 'shopping'];
  // A new barrier is needed, since the one for the tasks is open by now and would let the first
  // sub-agent write before the second has read.
  const untilBothHaveRead = createBarrier(more.length);
  for (const line of more) model.replyTo(new RegExp(`^Now the ${line}`), addsLine(line, untilBothHaveRead));
  const tasks = more.map((line) => ({ description: line, prompt: `Now the ${line}` }));
  model.reply({ toolCalls: [{ name: 'spawn_subagent', args: { tasks } }] }, 'Done.');
  expect(await talk.say('Add both')).toBeUndefined();
  expect(readLines()).toEqual(['# Today', ...[...lines, ...more].map((line) => `- ${line}`)].toSorted());
});

test('the agent makes no note anew that has another name or place now, also after a restart', async () => {
  const { model, app, vault } = await startChatting();
  const talk = await startConversation(app);
  const file = (path: string) => join(vault, path);
  const call = async (name: string, args: object) => {
    model.reply({ toolCalls: [{ name, args: { ...args } }] }, 'Done.');
    expect(await talk.say(name)).toBeUndefined();
    const answer = model.requests.at(-1)?.toolResults.at(-1) ?? '';
    // Some answers are plain text, such as the one about a note that is not found at its path, and
    // are returned unparsed.
    return answer.startsWith('{') ? JSON.parse(answer) : answer;
  };
  const write = (path: string, content: string) => call('write_file', { path, content });
  const isNow = (path: string) => ({ error: expect.stringContaining(`this note is now ${path}.`) });

  await write('Trip.md', 'Rome in May, by train. Bring a map.');
  renameSync(file('Trip.md'), file('Trip to Rome.md'));
  // The note is changed as well as renamed, so it has to be recognised although its text is no
  // longer the one that the agent wrote.
  appendFileSync(file('Trip to Rome.md'), ' And shoes.');
  expect(await write('Trip.md', 'With a hat')).toEqual(isNow('Trip to Rome.md'));
  expect(existsSync(file('Trip.md'))).toBe(false);
  expect((await write('Trip to Rome.md', 'With a hat')).error).toContain('Read it first');
  await call('read_note_content', { path: 'Trip to Rome.md' });

  await write('Plans/Garden.md', 'Beans and peas');
  // The folder is renamed and the note changed while the app is not running, so it can learn of
  // both only after the start.
  await app.kill();
  renameSync(file('Plans'), file('Ideas'));
  appendFileSync(file('Ideas/Garden.md'), ' and roses');
  await app.restart();
  expect(await call('read_note_content', { path: 'Plans/Garden.md' })).toContain(
    'It is now Ideas/Garden.md.',
  );
  expect((await write('Ideas/Garden.md', 'Beans')).error).toContain('Read it first');
  // The reading above has already told the agent where the old note went. A write to the old path
  // is now taken as a new note, with nothing there to back up.
  expect(await write('Plans/Garden.md', 'Another garden')).toMatchObject({ backedUp: false });

  await write('Trips/2027/Paris.md', 'In June');
  renameSync(file('Trips'), file('Travels'));
  // Asked for by its bare name, the note is found although the renamed folder is two levels above
  // it.
  expect(await call('read_note_content', { path: 'Paris' })).toContain('this name: Travels/2027/Paris.md');
  expect(await write('Trips/2027/Paris.md', 'Next year')).toEqual(isNow('Travels/2027/Paris.md'));
  // The refused write must not leave the old folders behind either.
  expect(existsSync(file('Trips'))).toBe(false);
});
