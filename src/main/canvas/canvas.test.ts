/*
 * Runs canvases end to end, through the tools of the agent and the IPC channels of the window, on
 * real files in a vault that is set up before each test. Tool calls go through `call`, alone or
 * wrapped by `by` for a conversation, and window requests go through `ask`. What an agent has seen
 * is held by its session, and the sessions are shared by id across the tests. The date stands
 * still unless a test moves it, so times, file names and generated identifiers can be compared
 * exactly.
 */
import {
  copyFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { parse } from 'yaml';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { CanvasRecord, CanvasVersionEntry } from '../../shared/types/canvas';
import { callFrom } from '../ai-tools/calling-session';
import {
  createCanvasTool,
  publishCanvasTool,
  readCanvasTool,
  updateCanvasTool,
} from '../ai-tools/canvas-tools';
import { createDeliverableTool } from '../ai-tools/create-deliverable-tool';
import type { AgentTool } from '../ai-tools/define-tool';
import { editFileTool } from '../ai-tools/edit-file-tool';
import { answerRequest } from '../ipc/handle';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { SubagentMemory } from '../vault/files/seen-files';
import { readBody } from '../vault/notes/frontmatter';
import { readTags } from '../vault/notes/note-tags';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import { ownIdentifier } from './canvas-service';
import { registerCanvasHandlers } from './handlers';

// Once for all tests, before `ask` can reach a canvas channel.
registerCanvasHandlers();
/**
 * The window is an empty object, so this suits only channels whose handlers need nothing from it.
 */
const ask = <Answer>(channel: string, ...args: unknown[]) =>
  answerRequest({} as DesktopWindow, channel, args) as Promise<Answer>;
const versionsOf = (id: string) => ask<CanvasVersionEntry[]>(IPC_CHANNELS.CANVAS_VERSIONS, id);
const versionOf = (id: string, index: number) => ask(IPC_CHANNELS.CANVAS_VERSION_READ, id, index);

/**
 * The tools answer with JSON in their first text part. An error that a tool throws passes through
 * as a rejection, which several tests wait for.
 */
async function call(tool: AgentTool, params: Record<string, unknown>): Promise<Record<string, unknown>> {
  const { content } = await tool.execute('call_1', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const sessions = new Map<string, MarigroveSessionManager>();
/**
 * The same object comes back for the same id: it remembers which texts were read or written, and a
 * fresh one would make an agent forget its own canvas between two calls. It has just that memory
 * and an id, hence the casts.
 */
function playSession(conversationId: string): MarigroveSessionManager {
  const played = { getSessionId: () => conversationId };
  const session = sessions.get(conversationId) ?? Object.assign(new SubagentMemory(), played);
  sessions.set(conversationId, session as MarigroveSessionManager);
  return session as MarigroveSessionManager;
}
/** A tool as the conversation with this id calls it. */
const by = (conversationId: string, tool: AgentTool) => callFrom(playSession(conversationId))(tool);
/**
 * Without a conversation the bare tool is called, and the canvas is stored under the conversation
 * "unknown". The text is a default that the parameters may replace.
 */
const create = ({ conversationId, ...params }: { conversationId?: string; [name: string]: unknown }) => {
  const tool = conversationId ? by(conversationId, createCanvasTool) : createCanvasTool;
  return call(tool, { content: 'text', ...params });
};

let vault = '';
// The canvas folder is reset because one test sets another. Only `Date` is faked, so timers go on
// running as usual.
beforeEach(() => {
  vault = makeVault();
  setVaultPath(vault);
  setConfig('canvasDir', '');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-03T12:00:00Z') });
});
afterEach(() => vi.useRealTimers());

const folder = () => join(vault, '.marigrove/canvas');
const read = (path: string) => readFileSync(join(vault, path), 'utf8');
/**
 * The texts of the backups, not their names. A vault where nothing was backed up has no such
 * folder, which counts as none.
 */
const backups = () => {
  const path = join(vault, '.marigrove/backups');
  const names = existsSync(path) ? readdirSync(path).filter((name) => name !== '.gitignore') : [];
  return names.map((name) => read(`.marigrove/backups/${name}`));
};

test('a canvas is created, updated and published, and every version of it is kept', async () => {
  expect(
    await create({ title: 'Plan', content: '# One\n', identifier: 'plan', conversationId: 'c' }),
  ).toEqual({
    canvasId: 'plan',
    identifier: 'plan',
    title: 'Plan',
  });
  // Both times are equal at first. The creation time matters later: it is copied into the note and
  // tells whose note that is.
  const times = 'createdAt: 2026-06-03T12:00:00.000Z\nupdatedAt: 2026-06-03T12:00:00.000Z';
  const head = 'title: Plan\nstatus: draft\nconversationId: c\nidentifier: plan';
  expect(read('.marigrove/canvas/plan.md')).toBe(`---\n${head}\n${times}\n---\n# One\n`);

  // All within one millisecond.
  await Promise.all(
    ['two', 'three'].map((content) => call(updateCanvasTool, { identifier: 'plan', content })),
  );
  // The clock stands still, so three snapshots want the same name and the later ones are numbered.
  // The two updates were started together, but changes to canvases are queued, so "two" is stored
  // before "three".
  const stamp = '2026-06-03T12-00-00-000Z';
  const timestamps = [stamp, `${stamp}-2`, `${stamp}-3`];
  expect(await versionsOf('plan')).toEqual(timestamps.map((timestamp) => ({ timestamp, source: 'ai' })));
  // Three versions have the indexes 0 to 2, so 3 and -1 find nothing and give null.
  expect(await Promise.all([0, 1, 2, 3, -1].map((index) => versionOf('plan', index)))).toEqual([
    '# One\n',
    'two',
    'three',
    null,
    null,
  ]);

  // The name is taken by a note of somebody else, so the canvas has to go to "Plan 2.md" and leave
  // this one as it is.
  putFiles(vault, { 'Notes/Plan.md': 'by hand' });
  vi.setSystemTime(new Date('2026-06-04T12:00:00Z'));
  const publish = () => call(publishCanvasTool, { identifier: 'plan', targetFolder: '/Notes' });
  expect(await publish()).toEqual({ publishedPath: 'Notes/Plan 2.md' });
  expect(read('Notes/Plan.md')).toBe('by hand');
  // `created` is the time of the canvas, June 3, and not that of the publishing, June 4. A later
  // search for the note compares it with the canvas.
  const note =
    '---\ntitle: Plan\ncreated: 2026-06-03T12:00:00.000Z\nmodified: 2026-06-04T12:00:00.000Z\ntags: ["ai-output"]\n---\nthree';
  expect(read('Notes/Plan 2.md')).toBe(note);

  vi.setSystemTime(new Date('2026-06-05T12:00:00Z'));
  await call(updateCanvasTool, { identifier: 'plan', content: 'four' });
  expect(read('Notes/Plan 2.md')).toBe(note.replace('2026-06-04', '2026-06-05').replace('three', 'four'));
  // The note is backed up before the new text goes in, so the backup still says "three" and June
  // 4.
  expect(backups()).toEqual([note]);
  // Publishing again with the same folder answers with the existing note and makes no "Plan 3.md".
  expect(await publish()).toEqual({ publishedPath: 'Notes/Plan 2.md' });
  expect(await call(readCanvasTool, { identifier: 'plan' })).toEqual({
    identifier: 'plan',
    title: 'Plan',
    content: 'four',
    status: 'published',
    updatedAt: '2026-06-05T12:00:00.000Z',
  });
});

// The canvas keeps its title apart from outer spaces and line breaks: "\r\n" becomes one space.
// Characters such as "/" and "?" are replaced only in the file name. Eighty of these Chinese
// characters take 240 bytes in UTF-8, 243 with ".md", which still fits the usual limit of 255
// bytes for a name.
test.each([
  ['[Q3]', '[Q3]', '[Q3].md'],
  [' One\r\ntwo ', 'One two', 'One two.md'],
  ['Q1/Q2: what?', 'Q1/Q2: what?', 'Q1-Q2- what-.md'],
  ['字'.repeat(80), '字'.repeat(80), `${'字'.repeat(80)}.md`],
])('a canvas with the title %j can be read and published', async (title, kept, fileName) => {
  expect(await create({ title, identifier: '[a]' })).toMatchObject({ title: kept, identifier: '[a]' });
  expect(await call(readCanvasTool, { identifier: '[a]' })).toMatchObject({ title: kept, identifier: '[a]' });
  expect(await call(publishCanvasTool, { identifier: '[a]' })).toEqual({ publishedPath: fileName });
  // The second call finds the note of the first and must not add a numbered one.
  expect(await call(publishCanvasTool, { identifier: '[a]' })).toEqual({ publishedPath: fileName });
  expect(existsSync(join(vault, fileName))).toBe(true);
});

test('a conversation gets its own canvases, the newest last', async () => {
  const made: unknown[] = [];
  // Made out of order on purpose: 15 before 13. The list below has to follow the creation times,
  // so `made[1]` comes before `made[0]`.
  for (const [hour, conversationId] of [
    ['15', 'c'],
    ['13', 'c'],
    ['14', 'other'],
    ['16', undefined],
  ] as const) {
    vi.setSystemTime(new Date(`2026-06-03T${hour}:00:00Z`));
    made.push((await create({ title: hour, conversationId })).canvasId);
  }
  // Neither is a canvas: the first has no properties, the second only a blank title, although it
  // names the conversation "c".
  putFiles(folder(), { 'note.md': 'no canvas', 'half.md': '---\ntitle:  \nconversationId: c\n---\n' });
  const listed = await ask<CanvasRecord[]>(IPC_CHANNELS.CANVAS_LIST, 'c');
  expect(listed.map(({ id }) => id)).toEqual([made[1], made[0]]);
  expect(await ask(IPC_CHANNELS.CANVAS_READ, made[0], 'c')).toMatchObject({ meta: { title: '15' } });
  // The canvas exists, but a conversation that asks for it under its own id gets only what belongs
  // to it.
  expect(await ask(IPC_CHANNELS.CANVAS_READ, made[0], 'other')).toBeNull();
  // The canvas of 16 o'clock was made without a conversation and is found under this name.
  expect(await ask(IPC_CHANNELS.CANVAS_LIST, 'unknown')).toHaveLength(1);
});

test('a new canvas replaces none, whether that is saved or not', async () => {
  const letter = { title: 'To Anna', identifier: 'letter' };
  await create({ ...letter, conversationId: 'a', content: 'Dear Anna' });
  // Identifier, title and conversation are all those of the first letter. That may be meant as a
  // change or as another letter, so it is refused instead of numbered.
  const again = () => create({ ...letter, conversationId: 'a', content: 'Dear Ben' });
  const isThere = 'choose another title. To change that one use update_canvas: letter';
  await expect(again()).rejects.toThrow(isThere);
  const second = { identifier: 'letter-2', hint: expect.stringContaining('"letter-2"') };
  expect(await create({ ...letter, conversationId: 'b', content: 'Hi' })).toMatchObject(second);
  const toBen = { ...letter, title: 'To Ben', conversationId: 'a', content: 'Dear Ben' };
  // The title differs, so this is a new canvas and not a repetition. "letter" and "letter-2" are
  // taken, which leaves "letter-3".
  expect(await create(toBen)).toMatchObject({ identifier: 'letter-3' });

  // The model still says "letter", and may mean either.
  const readFirst = 'Read it first with read_canvas: letter';
  // Conversation "a" did write the first letter, but making "letter-3" under the wanted name
  // "letter" has made it forget that. Otherwise "Dear Ben!" would replace the text for Anna.
  const update = () => call(by('a', updateCanvasTool), { identifier: 'letter', content: 'Dear Ben!' });
  await expect(update()).rejects.toThrow(readFirst);
  await expect(call(by('a', publishCanvasTool), { identifier: 'letter' })).rejects.toThrow(readFirst);

  // Called without a session, so the refusal that "a" has just met does not apply here.
  const publish = async (identifier: string) => (await call(publishCanvasTool, { identifier })).publishedPath;
  const notes = [await publish('letter'), await publish('letter-2'), await publish('letter-3')];
  expect(notes).toEqual(['To Anna.md', 'To Anna 2.md', 'To Ben.md']);
  // Publishing the first letter has not freed its identifier and title.
  await expect(again()).rejects.toThrow(isThere);
  expect(notes.map((path) => readBody(read(String(path))))).toEqual(['Dear Anna', 'Hi', 'Dear Ben']);
  // For "b" the search passes over the "letter" of "a" and stops at its own "letter-2". "c" has no
  // such canvas, so its word comes back unchanged.
  const meant = ['a', 'b', 'c'].map((conversation) => ownIdentifier('letter', conversation));
  expect(await Promise.all(meant)).toEqual(['letter', 'letter-2', 'letter']);
});

test('a sub-agent replaces no canvas that another agent of the conversation has made', async () => {
  const session = playSession('a');
  // Three agents in one session: the main one with the memory of the session, and two with
  // memories of their own. The conversation is the same for all, so it cannot tell their canvases
  // apart.
  const agents = [undefined, new SubagentMemory(), new SubagentMemory()].map((memory) =>
    callFrom(session, memory),
  );
  const report = { title: 'Report', identifier: 'report' };
  // Same title and same identifier each time, yet nothing is refused: the canvases become
  // "report", "report-2" and "report-3".
  for (const agent of agents) await call(agent(createCanvasTool), { ...report, content: 'draft' });
  for (const [number, agent] of agents.entries()) {
    // Each agent still says "report" and must reach its own canvas.
    await call(agent(updateCanvasTool), { identifier: 'report', content: `text ${number}` });
  }
  // The last six characters are the whole text, as in "text 0", without the properties above it.
  const texts = ['report', 'report-2', 'report-3'].map((id) => read(`.marigrove/canvas/${id}.md`).slice(-6));
  expect(texts).toEqual(['text 0', 'text 1', 'text 2']);
  // By its exact identifier a canvas of another agent in the conversation can still be read.
  const answer = await call(agents[0]!(readCanvasTool), { identifier: 'report-3' });
  expect(answer).toMatchObject({ content: 'text 2' });
});

test('the properties of a saved canvas belong to its note, and the agent hears that others are not written', async () => {
  const update = (content: string) => call(by('a', updateCanvasTool), { identifier: 'tea', content });
  const steep = (serves: number, minutes: number) =>
    `---\nserves: ${serves}\ntags: [drink]\n---\nHot, ${minutes} minutes`;
  await create({ title: 'Tea', identifier: 'tea', conversationId: 'a', content: steep(1, 3) });
  // Still a draft: its properties are part of its text and can change freely, here from one
  // serving to two.
  expect(await update(steep(2, 3))).not.toHaveProperty('hint');
  await ask(IPC_CHANNELS.CANVAS_PUBLISH, 'tea');
  const time = '2026-06-03T12:00:00.000Z';
  // The title and the times come from the canvas. The tags are merged behind "ai-output", and
  // `serves`, which the canvas itself does not set, follows at the end.
  const properties = `title: Tea\ncreated: ${time}\nmodified: ${time}\ntags: ["ai-output", "drink"]\nserves: 2`;
  const note = `---\n${properties}\n---\nHot, 3 minutes`;
  expect(read('Tea.md')).toBe(note);

  const hint = 'The properties of its note stay. Change them there with edit_file: Tea.md';
  // The new text says four servings while the note has two, so the agent is told where to change
  // that. The body is written all the same.
  expect(await update(steep(4, 4))).toMatchObject({ hint });
  expect(read('Tea.md')).toBe(note.replace('3 minutes', '4 minutes'));
  const edit = { path: 'Tea.md', old_string: 'serves: 2', new_string: 'serves: 4' };
  expect(await call(by('a', editFileTool), edit)).toMatchObject({ replacements: 1 });
  const changed = note.replace('serves: 2', 'serves: 4').replace('3 minutes', '5 minutes');
  // The agent hands back the whole note with its properties. They match those in the file line for
  // line, so there is nothing to hint at. The line break in front is trimmed first, or the block
  // would not stand at the beginning.
  expect(await update(`\n${changed}`)).not.toHaveProperty('hint');
  expect(read('Tea.md')).toBe(changed);

  // An earlier version has saved such notes with a second block.
  writeFileSync(join(vault, 'Tea.md'), changed.replace('Hot', '---\nmilk: none\n---\nHot'));
  const { content } = await call(by('a', readCanvasTool), { identifier: 'tea' });
  // The body of this note itself begins with a block of properties. The new text is therefore put
  // in whole and not split, and the "milk" block stays where it is.
  expect(await update(`${String(content)}!`)).not.toHaveProperty('hint');
  expect(readBody(read('Tea.md'))).toBe('---\nmilk: none\n---\nHot, 5 minutes!');
});

test('the properties of a canvas go into its note line by line, as they are written', async () => {
  // Forms that would change if the block were parsed and written anew: comments, nested values,
  // blank lines, a block of text with a heading in it, and a quoted key.
  const kept = [
    'subtitle: Lisbon: 3 days  # or four',
    '# flights',
    'outbound:',
    '  date: 2026-05-01',
    'return:',
    '  date: 2026-05-04',
    '',
    'plan: |',
    '  Museum',
    '',
    '  ## Beach',
    '',
    '  - Swim',
    '"with": [Anna, Ben]',
  ];
  // These three keys are set by the canvas. The title and the creation time given here give way to
  // its own, while the tags are merged: "ai-output" is listed twice in all and must appear once.
  const own = ['title: "Our trip"', 'tags:', '  - travel', '  - ai-output', 'created: today'];
  const content = ['---', ...own, ...kept, '---', 'Pack light'].join('\n');
  await create({ title: 'Trip', identifier: 'trip', content });
  await call(publishCanvasTool, { identifier: 'trip' });
  const time = '2026-06-03T12:00:00.000Z';
  const set = ['title: Trip', `created: ${time}`, `modified: ${time}`, 'tags: ["ai-output", "travel"]'];
  expect(read('Trip.md').split('\n')).toEqual(['---', ...set, ...kept, '---', 'Pack light']);
});

// Each text begins with a rule and so resembles a note with properties. Taken for such, a part of
// it would leave the body. Two of them hold the line "tags: [pie]", which must not give the note a
// tag.
test.each([
  ['a letter', '---\n**Subject:** Cake\n\nDear Anna,\n\nthank you: it was good.\n\n---'],
  ['a short letter', '---\nTo: Anna\nSee you at noon.\n---\nP.S. Bring a hat.'],
  ['an interview', '---\nQ: Tea?\n\nA: Yes.\n\nQ: Milk?\n---\nBy Ben'],
  ['a headline', '---\n# Rome: a week\n---\nIn May'],
  ['what would be lost with its first line', '---\n  title: Tea\n  serves: 2\n---\nHot'],
  ['a list', '---\n\nTo buy:\n- Milk\n\n---\nToday'],
  ['a recipe whose properties are not closed', '---\ntags: [pie]\n\n# Pie\n- 2 apples\n\n---\nBake it.'],
  ['a recipe with its tags below', '---\ntitle: Pie\n## For: two\ntags: [pie]\n---\nBake it.'],
])('%s between two horizontal rules stays text', async (_, content) => {
  const letter = { identifier: 'letter' };
  await create({ title: 'Letter', ...letter, content });
  await call(publishCanvasTool, letter);
  expect(readBody(read('Letter.md'))).toBe(content);
  expect(readTags(read('Letter.md'))).toEqual(['ai-output']);
  // An update splits the new text as well, so the same beginnings have to survive a second time.
  const longer = `${content}\nBye`;
  await call(updateCanvasTool, { ...letter, content: longer });
  expect(readBody(read('Letter.md'))).toBe(longer);
});

test('a canvas that other programs have stored without its conversation can be changed, and is not replaced', async () => {
  const args = { title: 'Plan', identifier: 'plan' };
  await create({ ...args, content: 'one' });
  // This session has an id of its own, which is not the "unknown" under which the canvas above was
  // stored.
  const asAgent = callFrom(await MarigroveSessionManager.create(vault));
  await call(asAgent(readCanvasTool), { identifier: 'plan' });
  const changed = await call(asAgent(updateCanvasTool), { identifier: 'plan', content: 'two' });
  expect(changed.identifier).toBe('plan');
  // Title and identifier are the same, but the first canvas belongs to no conversation of this
  // agent. The new one is therefore numbered, not refused.
  const made = await call(asAgent(createCanvasTool), { ...args, content: 'three' });
  expect(made.identifier).toBe('plan-2');
  // The agent says "plan" and now has a "plan-2" of its own, so the reference has to lead there.
  const declare = { type: 'document', title: 'Plan.md', source: 'canvas', sourceRef: 'plan' };
  expect((await call(asAgent(createDeliverableTool), declare)).sourceRef).toBe('plan-2');
});

test('an agent replaces only the text that it has written or read last, in a draft and in its note', async () => {
  const [owner, other] = ['a', 'b'].map(playSession);
  const update = (session: MarigroveSessionManager | undefined, content: string) =>
    call(callFrom(session)(updateCanvasTool), { identifier: 'plan', content });
  const readFirst = 'Read it first with read_canvas: plan';
  await create({ title: 'Plan', identifier: 'plan', conversationId: 'a', content: 'Beans' });
  // The second agent has never read "Beans", so it may not replace it. After the reading below it
  // may.
  await expect(update(other, 'Corn')).rejects.toThrow(readFirst);
  await call(callFrom(other)(readCanvasTool), { identifier: 'plan' });
  await update(other, 'Corn');
  // The owner wrote "Beans", but the text is "Corn" by now. Having written an earlier text does
  // not count.
  await expect(update(owner, 'Peas')).rejects.toThrow(readFirst);

  await ask(IPC_CHANNELS.CANVAS_PUBLISH, 'plan'); // a click on the card, which no agent sees
  // Publishing has moved the text to a note, but it still reads "Corn". What was seen is compared
  // by text and not by file, so no new reading is needed.
  await update(other, 'Corn, two rows');
  // A person changes the title and the body. The refusal below comes from the body, since
  // properties are left out of the comparison.
  writeFileSync(
    join(vault, 'Plan.md'),
    read('Plan.md').replace('title: Plan', 'title: Mine').replace('Corn', 'Leek'),
  );
  await expect(update(other, 'Corn, three rows')).rejects.toThrow(readFirst);
  expect(await call(callFrom(other)(readCanvasTool), { identifier: 'plan' })).toMatchObject({
    content: 'Leek, two rows',
  });
  await update(other, 'Leek, three rows');
  // The title that the person gave the note outlives the update, as only the body and the
  // modification time are written.
  expect(read('Plan.md')).toMatch(/title: Mine\n[^]*\nLeek, three rows$/);
});

test('a call that a model has only written as text may change and save the canvases whose notes steer nothing', async () => {
  // Only asks the tool for its judgement and executes nothing. A tool without such a method would
  // answer undefined and fail the comparisons.
  const isHarmless = (tool: AgentTool, args = {}) =>
    by('a', tool).isHarmless?.({ identifier: 'plan', content: 'x', ...args }, '');
  await create({ title: 'Plan', identifier: 'plan', conversationId: 'b' });
  // "plan" belongs to "b", so this one becomes "plan-2", and "plan" in the calls of "a" means it.
  await create({ title: 'MOC', identifier: 'plan', conversationId: 'a' });
  // As a draft it can be changed without touching a note. Saving it would make a note named "MOC",
  // which is not harmless.
  expect([await isHarmless(updateCanvasTool), await isHarmless(publishCanvasTool)]).toEqual([true, false]);
  await call(by('a', publishCanvasTool), { identifier: 'plan' });
  // From here on an update goes into that note, so it is no longer harmless either.
  expect([await isHarmless(updateCanvasTool), await isHarmless(publishCanvasTool)]).toEqual([false, false]);
  const other = { identifier: 'plan-3' };
  await create({ title: 'Other', ...other, conversationId: 'a' });
  expect(await isHarmless(publishCanvasTool, other)).toBe(true);
  // The same canvas is harmless to save in the vault itself, but not in a hidden folder.
  expect(await isHarmless(publishCanvasTool, { ...other, targetFolder: '.hidden' })).toBe(false);
});

test('a canvas whose note was deleted is a draft until it is saved again', async () => {
  // Each update is a minute later. The record of a note counts as long as it is not older than the
  // last change of the canvas, so with the date standing still the lost note would never be given
  // up.
  const update = (content: string) => {
    vi.setSystemTime(Date.now() + 60_000);
    return call(updateCanvasTool, { identifier: 'plan', content });
  };
  const content = async () => (await call(readCanvasTool, { identifier: 'plan' })).content;
  const publish = () => ask(IPC_CHANNELS.CANVAS_PUBLISH, 'plan');
  await create({ title: 'Plan', identifier: 'plan', content: 'Beans' });
  await publish();
  const note = read('Plan.md');
  rmSync(join(vault, 'Plan.md'));
  expect(await call(readCanvasTool, { identifier: 'plan' })).toMatchObject({
    content: 'Beans',
    status: 'draft',
  });
  // Nothing was changed since the publishing: record and canvas both say 12:00. The note that
  // comes back is therefore taken up again, with what was added to it.
  putFiles(vault, { 'Plan.md': `${note} and peas` });
  expect(await content()).toBe('Beans and peas');

  rmSync(join(vault, 'Plan.md'));
  // Changes the draft at 12:01, while the record of the note is from 12:00. From now on that
  // record is too old to count.
  await update('Corn');
  expect(existsSync(join(vault, 'Plan.md'))).toBe(false);
  putFiles(vault, { 'Plan.md': note }); // from the bin
  expect(await content()).toBe('Corn');
  // The old note holds the name again and is no longer that of the canvas, so a new one is made
  // beside it. The second call finds this new note.
  expect([await publish(), await publish()]).toEqual([
    { publishedPath: 'Plan 2.md' },
    { publishedPath: 'Plan 2.md' },
  ]);
  expect([read('Plan.md'), readBody(read('Plan 2.md'))]).toEqual([note, 'Corn']);
});

test('a saved canvas is the note at its path, also when that is a copy of the file that was moved aside', async () => {
  // The index is opened because it is what can follow a renamed note; it is closed again even when
  // an expectation fails.
  await initVaultIndexer();
  onTestFinished(closeVaultIndexer);
  await create({ title: 'Plan', identifier: 'plan', content: 'May' });
  await call(publishCanvasTool, { identifier: 'plan' });
  // "Kept.md" is now the original file and "Plan.md" a copy with the same creation time. The path
  // decides: the copy is the note, and "June" must not land in the file that was moved.
  renameSync(join(vault, 'Plan.md'), join(vault, 'Kept.md'));
  copyFileSync(join(vault, 'Kept.md'), join(vault, 'Plan.md'));
  const june = await call(updateCanvasTool, { identifier: 'plan', content: 'June' });
  expect([june.status, ...['Plan.md', 'Kept.md'].map((path) => readBody(read(path)))]).toEqual([
    'published',
    'June',
    'May',
  ]);
  // "Kept.md" still has the creation time of the canvas, but it is not taken as a replacement. The
  // canvas becomes a draft.
  rmSync(join(vault, 'Plan.md'));
  expect(await call(updateCanvasTool, { identifier: 'plan', content: 'July' })).toMatchObject({
    status: 'draft',
  });
});

test('a canvas never takes the note of another one that was saved under the same name', async () => {
  // The first note is deleted before the second canvas is saved, so both records name "Plan.md".
  // The millisecond between them gives the canvases different creation times; with equal ones the
  // note of "june" would pass for that of "may".
  for (const identifier of ['may', 'june']) {
    await create({ title: 'Plan', identifier, conversationId: identifier, content: identifier });
    await call(by(identifier, publishCanvasTool), { identifier });
    if (identifier === 'may') rmSync(join(vault, 'Plan.md'));
    vi.setSystemTime(Date.now() + 1);
  }
  const update = (identifier: string) =>
    call(by(identifier, updateCanvasTool), { identifier, content: 'changed' });
  expect(await update('may')).toMatchObject({ status: 'draft' });
  expect(readBody(read('Plan.md'))).toBe('june');

  // No canvas has this creation time. The note is then not held to be that of another canvas, and
  // "june" keeps it.
  putFiles(vault, { 'Plan.md': read('Plan.md').replace(/created: .*/, 'created: 2026-06-03T09:00:00.000Z') });
  expect(await update('june')).toMatchObject({ status: 'published' });
});

test('a report stays its own note when the agent has filed the one before right before it was saved', async () => {
  // Files get their times from the real clock, which a date standing still in June would not
  // match.
  vi.useRealTimers();
  await initVaultIndexer();
  onTestFinished(closeVaultIndexer);
  // Each note is renamed before the next canvas is saved under the same name. All three records
  // therefore name "Report.md", and no file is left there at the end.
  for (const identifier of ['may', 'june', 'july']) {
    await create({ title: 'Report', identifier, conversationId: identifier, content: identifier });
    await call(by(identifier, publishCanvasTool), { identifier });
    renameSync(join(vault, 'Report.md'), join(vault, `${identifier}.md`));
  }
  // Each update has to follow the move of its own note. A mix-up would show as the text of one
  // month in the file of another.
  for (const identifier of ['may', 'june', 'july']) {
    await call(by(identifier, updateCanvasTool), { identifier, content: `${identifier} 2` });
    expect(readBody(read(`${identifier}.md`))).toBe(`${identifier} 2`);
  }
});

test('a record from elsewhere leads to no note outside the vault', async () => {
  await create({ title: 'Plan', identifier: 'plan', content: 'one' });
  await call(publishCanvasTool, { identifier: 'plan' });
  // A file beside the vault folder, named after it. The record is altered to point there instead
  // of to "Plan.md".
  const outside = `../${basename(vault)}.md`;
  const record = '.marigrove/canvas/.versions/plan/note.json';
  putFiles(vault, { [outside]: 'one', [record]: read(record).replace('Plan.md', outside) });
  await call(updateCanvasTool, { identifier: 'plan', content: 'two' });
  expect(read(outside)).toBe('one');
  // Lies outside the vault folder, so it is removed by hand.
  rmSync(join(vault, outside));
});

test('canvases made at the same moment get names of their own', async () => {
  // The identifier is the time in milliseconds, and the clock stands still. The calls are queued,
  // so the second finds the file of the first and counts on from ...000 to ...001.
  const made = await Promise.all([create({ title: 'a' }), create({ title: 'b' })]);
  expect(made.map(({ identifier }) => identifier)).toEqual(['canvas-1780488000000', 'canvas-1780488000001']);
});

test('what people wrote into a canvas, and a damaged list of versions, are kept', async () => {
  await create({ title: 'A', identifier: 'a', content: 'one' });
  // The edit stands in no saved version, and the manifest breaks off in the middle. The next
  // update must lose neither the text nor what is left of the list.
  const edited = read('.marigrove/canvas/a.md').replace('one', 'by hand');
  putFiles(folder(), { 'a.md': edited, '.versions/a/manifest.json': '[{"timestamp":' });
  expect(await versionsOf('a')).toEqual([]);

  for (const content of ['two', 'three']) await call(updateCanvasTool, { identifier: 'a', content });
  // Only the first update makes a backup. By the second the newest version is "two", just what the
  // file holds.
  expect(backups()).toEqual([edited]);
  // The new list knows "two" and "three". The snapshot of "one" is no longer listed, but its file
  // stays, which makes three below.
  expect(await versionsOf('a')).toHaveLength(2);
  const names = readdirSync(join(folder(), '.versions/a'));
  expect(names.filter((name) => name.startsWith('manifest.json.damaged'))).toHaveLength(1);
  expect(names.filter((name) => name.endsWith('.md'))).toHaveLength(3);
});

test.each(['../a', 'a/b', 'a\\b', '..', 'a\0'])('the identifier %j is refused', async (identifier) => {
  // Real canvas files where "../a" and "a/b" would lead. The answers below must come from the
  // refusal of the identifier and not from a missing file.
  putFiles(vault, {
    '.marigrove/a.md': '---\ntitle: a\n---\n',
    '.marigrove/canvas/a/b.md': '---\ntitle: a\n---\n',
  });
  const notFound = { error: `Canvas not found: ${identifier}` };
  // Making a canvas throws, while the other tools answer as if there were none.
  await expect(create({ title: 'x', identifier })).rejects.toThrow('cannot be the identifier of a canvas');
  expect(await call(readCanvasTool, { identifier })).toEqual(notFound);
  expect(await call(updateCanvasTool, { identifier, content: 'x' })).toEqual(notFound);
  expect(await call(publishCanvasTool, { identifier })).toEqual(notFound);
  expect(await versionsOf(identifier)).toEqual([]);
  expect(await versionOf(identifier, 0)).toBeNull();
  expect(read('.marigrove/a.md')).toBe('---\ntitle: a\n---\n');
});

test('nothing is published outside the vault, or made without one', async () => {
  // Such a title is accepted for a draft and refused only when a path is made of it.
  await create({ title: '../../out', identifier: 'a' });
  await create({ title: 'out', identifier: 'b' });
  const publish = (identifier: string, targetFolder?: string) =>
    call(publishCanvasTool, { identifier, targetFolder });
  await expect(publish('a')).rejects.toThrow('Path outside vault');
  await expect(publish('b', '../elsewhere')).rejects.toThrow('Path outside vault');
  // An absolute folder is accepted when it lies in the vault, and missing folders are created.
  expect(await publish('b', join(vault, 'deep/er'))).toEqual({ publishedPath: 'deep/er/out.md' });

  await expect(create({ title: ' ' })).rejects.toThrow('A canvas needs a title');
  // The folder for canvases is taken relative to the vault.
  setConfig('canvasDir', 'Canvases');
  await create({ title: 'c', identifier: 'c' });
  expect(existsSync(join(vault, 'Canvases/c.md'))).toBe(true);
  setVaultPath('');
  await expect(create({ title: 'd' })).rejects.toThrow('Vault path not configured');
});

test('other programs can read the properties of a published document, and any title makes a name', async () => {
  // In YAML ": " and " #" have a meaning, so such titles have to be quoted. Ninety of these
  // Chinese characters take 270 bytes, more than the 255 that a file name may usually have, so the
  // name cannot hold the whole title.
  for (const title of ['Market study: Q3', '市'.repeat(90), 'C #1']) {
    const { identifier } = await create({ title, identifier: `plan-${title.length}` });
    const { publishedPath } = await call(publishCanvasTool, { identifier });
    // Splitting at the rules leaves nothing before the first one, the properties second and the
    // text after them. They are parsed by a general YAML library, as another program would do it.
    const [, properties = ''] = read(String(publishedPath)).split('---\n');
    expect(parse(properties)).toMatchObject({ title, tags: ['ai-output'] });
  }
});

test('a canvas that is not found is answered with those of the conversation', async () => {
  await create({ title: 'Plan', identifier: 'plan', conversationId: 'a' });
  await create({ title: 'Other', identifier: 'other', conversationId: 'b' });
  // The canvas of "b" is missing here: an agent is only offered those of its own conversation.
  const canvases = [{ identifier: 'plan', title: 'Plan' }];
  expect(await call(by('a', updateCanvasTool), { identifier: 'garden-plan', content: 'x' })).toEqual({
    error: 'Canvas not found: garden-plan',
    canvases,
  });
});
