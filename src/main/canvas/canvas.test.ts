import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parse } from 'yaml';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { UPDATE_SHOWN_NOTE } from '../../shared/internal-channels';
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
import { answerRequest } from '../ipc/handle';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { SubagentMemory } from '../vault/files/seen-files';
import { readBody } from '../vault/notes/frontmatter';
import { ownIdentifier } from './canvas-service';
import { registerCanvasHandlers } from './handlers';

registerCanvasHandlers();
const ask = <Answer>(channel: string, ...args: unknown[]) =>
  answerRequest({} as DesktopWindow, channel, args) as Promise<Answer>;
const versionsOf = (id: string) => ask<CanvasVersionEntry[]>(IPC_CHANNELS.CANVAS_VERSIONS, id);
const versionOf = (id: string, index: number) => ask(IPC_CHANNELS.CANVAS_VERSION_READ, id, index);

async function call(tool: AgentTool, params: Record<string, unknown>): Promise<Record<string, unknown>> {
  const { content } = await tool.execute('call_1', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const playSession = (conversationId: string) =>
  ({ getSessionId: () => conversationId, hasMadeCanvas: () => false }) as unknown as MarigroveSessionManager;
/** A tool as the conversation with this id calls it. */
const by = (conversationId: string, tool: AgentTool) => callFrom(playSession(conversationId))(tool);
const create = ({ conversationId, ...params }: { conversationId?: string; [name: string]: unknown }) => {
  const tool = conversationId ? by(conversationId, createCanvasTool) : createCanvasTool;
  return call(tool, { content: 'text', ...params });
};

let vault = '';
beforeEach(() => {
  vault = makeVault();
  setVaultPath(vault);
  setConfig('canvasDir', '');
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-03T12:00:00Z') });
});
afterEach(() => vi.useRealTimers());

const folder = () => join(vault, '.marigrove/canvas');
const read = (path: string) => readFileSync(join(vault, path), 'utf8');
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
  const times = 'createdAt: 2026-06-03T12:00:00.000Z\nupdatedAt: 2026-06-03T12:00:00.000Z';
  const head = 'title: Plan\nstatus: draft\nconversationId: c\nidentifier: plan';
  expect(read('.marigrove/canvas/plan.md')).toBe(`---\n${head}\n${times}\n---\n# One\n`);

  // All within one millisecond.
  await Promise.all(
    ['two', 'three'].map((content) => call(updateCanvasTool, { identifier: 'plan', content })),
  );
  const stamp = '2026-06-03T12-00-00-000Z';
  const timestamps = [stamp, `${stamp}-2`, `${stamp}-3`];
  expect(await versionsOf('plan')).toEqual(timestamps.map((timestamp) => ({ timestamp, source: 'ai' })));
  expect(await Promise.all([0, 1, 2, 3, -1].map((index) => versionOf('plan', index)))).toEqual([
    '# One\n',
    'two',
    'three',
    null,
    null,
  ]);

  putFiles(vault, { 'Notes/Plan.md': 'by hand' });
  vi.setSystemTime(new Date('2026-06-04T12:00:00Z'));
  const publish = () => call(publishCanvasTool, { identifier: 'plan', targetFolder: '/Notes' });
  expect(await publish()).toEqual({ publishedPath: 'Notes/Plan 2.md' });
  expect(read('Notes/Plan.md')).toBe('by hand');
  const note =
    '---\ntitle: Plan\ncreated: 2026-06-03T12:00:00.000Z\nmodified: 2026-06-04T12:00:00.000Z\ntags: ["ai-output"]\n---\nthree';
  expect(read('Notes/Plan 2.md')).toBe(note);

  await call(updateCanvasTool, { identifier: 'plan', content: 'four' });
  rmSync(join(vault, 'Notes/Plan.md'));
  expect(await publish()).toEqual({ publishedPath: 'Notes/Plan 2.md' });
  expect(backups()).toEqual([note]);
  expect(await call(readCanvasTool, { identifier: 'plan' })).toEqual({
    identifier: 'plan',
    title: 'Plan',
    content: 'four',
    status: 'published',
    updatedAt: '2026-06-04T12:00:00.000Z',
  });
});

test.each([
  ['[Q3]', '[Q3]', '[Q3].md'],
  [' One\r\ntwo ', 'One two', 'One two.md'],
  ['Q1/Q2: what?', 'Q1/Q2: what?', 'Q1-Q2- what-.md'],
  ['字'.repeat(80), '字'.repeat(80), `${'字'.repeat(80)}.md`],
])('a canvas with the title %j can be read and published', async (title, kept, fileName) => {
  expect(await create({ title, identifier: '[a]' })).toMatchObject({ title: kept, identifier: '[a]' });
  expect(await call(readCanvasTool, { identifier: '[a]' })).toMatchObject({ title: kept, identifier: '[a]' });
  expect(await call(publishCanvasTool, { identifier: '[a]' })).toEqual({ publishedPath: fileName });
  expect(await call(publishCanvasTool, { identifier: '[a]' })).toEqual({ publishedPath: fileName });
  expect(existsSync(join(vault, fileName))).toBe(true);
});

test('a conversation gets its own canvases, the newest last', async () => {
  const made: unknown[] = [];
  for (const [hour, conversationId] of [
    ['15', 'c'],
    ['13', 'c'],
    ['14', 'other'],
    ['16', undefined],
  ] as const) {
    vi.setSystemTime(new Date(`2026-06-03T${hour}:00:00Z`));
    made.push((await create({ title: hour, conversationId })).canvasId);
  }
  putFiles(folder(), { 'note.md': 'no canvas', 'half.md': '---\ntitle:  \nconversationId: c\n---\n' });
  const listed = await ask<CanvasRecord[]>(IPC_CHANNELS.CANVAS_LIST, 'c');
  expect(listed.map(({ id }) => id)).toEqual([made[1], made[0]]);
  expect(await ask(IPC_CHANNELS.CANVAS_READ, made[0], 'c')).toMatchObject({ meta: { title: '15' } });
  expect(await ask(IPC_CHANNELS.CANVAS_READ, made[0], 'other')).toBeNull();
  expect(await ask(IPC_CHANNELS.CANVAS_LIST, 'unknown')).toHaveLength(1);
});

test('a canvas replaces only one of its own conversation, and only its own note', async () => {
  const plan = { title: 'Plan', identifier: 'plan' };
  await create({ ...plan, conversationId: 'a', content: 'one' });
  vi.setSystemTime(new Date('2026-06-04T12:00:00Z'));
  const second = { canvasId: 'plan-2', identifier: 'plan-2', hint: expect.stringContaining('"plan-2"') };
  expect(await create({ ...plan, conversationId: 'b', content: 'one' })).toMatchObject(second);
  const publish = async (identifier: string) => (await call(publishCanvasTool, { identifier })).publishedPath;
  expect([await publish('plan'), await publish('plan-2')]).toEqual(['Plan.md', 'Plan 2.md']);

  vi.setSystemTime(new Date('2026-06-05T12:00:00Z'));
  expect(await create({ ...plan, conversationId: 'b', content: 'three' })).toMatchObject(second);
  expect(await create({ ...plan, conversationId: 'a', content: 'four' })).toEqual({
    canvasId: 'plan',
    ...plan,
  });
  expect([await publish('plan'), await publish('plan-2')]).toEqual(['Plan.md', 'Plan 2.md']);
  expect([read('Plan.md').slice(-4), read('Plan 2.md').slice(-5)]).toEqual(['four', 'three']);
  const meant = ['a', 'b', 'c'].map((conversation) => ownIdentifier('plan', conversation));
  expect(await Promise.all(meant)).toEqual(['plan', 'plan-2', 'plan']);
});

test('a sub-agent replaces no canvas that another agent of the conversation has made', async () => {
  const session = playSession('a');
  const agents = [undefined, new SubagentMemory(), new SubagentMemory()].map((memory) =>
    callFrom(session, memory),
  );
  const report = { title: 'Report', identifier: 'report' };
  for (const agent of agents) await call(agent(createCanvasTool), { ...report, content: 'draft' });
  for (const [number, agent] of agents.entries()) {
    await call(agent(updateCanvasTool), { identifier: 'report', content: `text ${number}` });
  }
  const texts = ['report', 'report-2', 'report-3'].map((id) => read(`.marigrove/canvas/${id}.md`).slice(-6));
  expect(texts).toEqual(['text 0', 'text 1', 'text 2']);
  const answer = await call(agents[0]!(readCanvasTool), { identifier: 'report-3' });
  expect(answer).toMatchObject({ content: 'text 2' });
});

test('a canvas that other programs have stored without its conversation belongs to the one that has made it', async () => {
  await create({ title: 'Plan', identifier: 'plan', content: 'one' });
  const [owner, other] = await Promise.all([1, 2].map(() => MarigroveSessionManager.create(vault)));
  const args = { title: 'Plan', identifier: 'plan' };
  const made = JSON.stringify({ canvasId: 'plan', ...args });
  owner!.appendToolResult('call_1', 'create_canvas', [{ type: 'text', text: made }]);
  const createAgain = (session: MarigroveSessionManager) =>
    call(callFrom(session)(createCanvasTool), { ...args, content: 'two' });
  expect(await createAgain(other!)).toMatchObject({ identifier: 'plan-2' });
  expect(await createAgain(owner!)).toMatchObject({ identifier: 'plan' });
  const declare = { type: 'document', title: 'Plan.md', source: 'canvas', sourceRef: 'plan' };
  const declared = await call(callFrom(other!)(createDeliverableTool), declare);
  expect(declared.sourceRef).toBe('plan-2');
});

test('a call that a model has only written as text changes no canvas that its conversation has neither made nor read', async () => {
  const [owner, other] = await Promise.all([1, 2].map(() => MarigroveSessionManager.create(vault)));
  const written = (session: MarigroveSessionManager, tool: AgentTool, params = {}) =>
    callFrom(session)(tool).execute('1', { identifier: 'plan', ...params }, undefined, {
      callCount: 1,
      isWritten: true,
    });
  await create({ title: 'Plan', identifier: 'plan', conversationId: owner!.getSessionId() });
  await written(owner!, updateCanvasTool, { content: 'Beans' });
  await written(owner!, publishCanvasTool);
  const readFirst = 'Read it first with read_canvas: plan';
  await expect(written(other!, updateCanvasTool, { content: 'Corn' })).rejects.toThrow(readFirst);
  await expect(written(other!, publishCanvasTool)).rejects.toThrow(readFirst);
  expect(read('Plan.md')).toMatch(/Beans$/);
  await written(other!, readCanvasTool);
  await written(other!, updateCanvasTool, { content: 'Corn' });
  const report = { identifier: 'report', title: 'Report', content: 'draft' };
  await call(callFrom(owner, new SubagentMemory())(createCanvasTool), report);
  await written(owner!, updateCanvasTool, { identifier: 'report', content: 'Checked' });
  expect(['plan', 'report'].map((id) => read(`.marigrove/canvas/${id}.md`).split('\n').at(-1))).toEqual([
    'Corn',
    'Checked',
  ]);
});

test('what a person has written into a published note is not replaced unseen', async () => {
  const session = await MarigroveSessionManager.create(vault);
  const publish = () => call(callFrom(session)(publishCanvasTool), { identifier: 'plan' });
  await create({ title: 'Plan', identifier: 'plan', content: 'Beans' });
  await publish();
  writeFileSync(join(vault, 'Plan.md'), `${read('Plan.md')} and mine`);
  await expect(publish()).rejects.toThrow('somebody has changed Plan.md');
  expect(await publish()).toEqual({ publishedPath: 'Plan.md' });
  expect(read('Plan.md')).toMatch(/and mine$/); // the canvas has no newer text
});

test('a click saves what the agent has changed beside what a person has changed elsewhere in the note', async () => {
  const click = () => ask(IPC_CHANNELS.CANVAS_PUBLISH, 'plan');
  const day = (date: number) => vi.setSystemTime(new Date(`2026-06-0${date}T12:00:00Z`));
  await create({ title: 'Plan', identifier: 'plan', content: 'Beans\nPeas\nCorn' });
  await click();
  day(4);
  await call(updateCanvasTool, { identifier: 'plan', content: 'Beans\nPeas\nCorn, two rows' });
  writeFileSync(join(vault, 'Plan.md'), read('Plan.md').replace('Beans', 'Beans (sown)'));
  day(5);
  expect([await click(), await click()]).toEqual([
    { publishedPath: 'Plan.md' },
    { publishedPath: 'Plan.md' },
  ]);
  expect(read('Plan.md')).toMatch(/\nBeans \(sown\)\nPeas\nCorn, two rows$/);
});

test('only its own note takes up what is new in a canvas while that is shown, and a person loses nothing', async () => {
  const note = () => readBody(read('Plan.md'));
  const change = async (content: string, ...shown: string[]) => {
    vi.setSystemTime(Date.now() + 60_000);
    await call(updateCanvasTool, { identifier: 'plan', content });
    vi.setSystemTime(Date.now() + 60_000);
    return ask(UPDATE_SHOWN_NOTE, 'plan', shown);
  };
  putFiles(vault, { 'Plan.md': 'Beans\nPeas' });
  await create({ title: 'Plan', identifier: 'plan', content: 'Beans\nPeas' });
  expect(await change('Beans\nCorn', 'Plan.md')).toBe(false); // a note of its own that only looks the same
  rmSync(join(vault, 'Plan.md'));
  await ask(IPC_CHANNELS.CANVAS_PUBLISH, 'plan');
  expect(await change('Beans\nLeek', 'Other.md')).toBe(false);
  expect(note()).toBe('Beans\nCorn');
  expect(await change('Beans\nPeas\nLeek', join(vault, 'Plan.md'))).toBe(true);
  expect(note()).toBe('Beans\nPeas\nLeek');

  vi.setSystemTime(Date.now() + 60_000);
  await call(updateCanvasTool, { identifier: 'plan', content: 'Beans\nPeas\nTwo leeks' });
  writeFileSync(join(vault, 'Plan.md'), read('Plan.md').replace('Leek', 'No leek'));
  expect(await ask(UPDATE_SHOWN_NOTE, 'plan', ['Plan.md'])).toBe(false);
  expect([note(), existsSync(join(vault, 'Plan 2.md'))]).toEqual(['Beans\nPeas\nNo leek', false]);
  rmSync(join(vault, 'Plan.md'));
  expect(await ask(UPDATE_SHOWN_NOTE, 'plan', ['Plan.md'])).toBe(false);
  expect(existsSync(join(vault, 'Plan.md'))).toBe(false);
});

test('another note that has its name by now is not the note of a canvas that was begun without a text', async () => {
  await create({ title: 'Plan', identifier: 'plan' });
  await call(updateCanvasTool, { identifier: 'plan', content: 'Beans and peas' });
  await call(publishCanvasTool, { identifier: 'plan' });
  writeFileSync(join(vault, 'Plan.md'), 'My own plan');
  expect(await call(publishCanvasTool, { identifier: 'plan' })).toEqual({ publishedPath: 'Plan 2.md' });
});

test('the note of a canvas that an earlier version of the program has saved is still its own', async () => {
  const session = await MarigroveSessionManager.create(vault);
  const publish = () => call(callFrom(session)(publishCanvasTool), { identifier: 'plan' });
  await create({ title: 'Plan', identifier: 'plan', content: 'Beans and peas' });
  await publish();
  const record = '.marigrove/canvas/.versions/plan/note.json';
  rmSync(join(vault, record));
  await call(updateCanvasTool, { identifier: 'plan', content: 'Beans' });
  expect(await publish()).toEqual({ publishedPath: 'Plan.md' });

  rmSync(join(vault, record));
  writeFileSync(join(vault, 'Plan.md'), `${read('Plan.md')}, and roses`);
  await expect(publish()).rejects.toThrow('somebody has changed Plan.md');
});

test('a list of versions from elsewhere leads to no note outside the vault', async () => {
  await create({ title: 'Plan', identifier: 'plan', content: 'one' });
  await call(publishCanvasTool, { identifier: 'plan' });
  const outside = join(vault, '..', `${vault.split('/').at(-1)}.md`);
  writeFileSync(outside, 'one');
  const record = '.marigrove/canvas/.versions/plan/note.json';
  putFiles(vault, { [record]: read(record).replace('Plan.md', `../${vault.split('/').at(-1)}.md`) });
  await call(updateCanvasTool, { identifier: 'plan', content: 'two' });
  expect(await call(publishCanvasTool, { identifier: 'plan' })).toEqual({ publishedPath: 'Plan.md' });
  expect(readFileSync(outside, 'utf8')).toBe('one');
  rmSync(outside);
});

test('canvases made at the same moment get names of their own', async () => {
  const made = await Promise.all([create({ title: 'a' }), create({ title: 'b' })]);
  expect(made.map(({ identifier }) => identifier)).toEqual(['canvas-1780488000000', 'canvas-1780488000001']);
});

test('what people wrote into a canvas, and a damaged list of versions, are kept', async () => {
  await create({ title: 'A', identifier: 'a', content: 'one' });
  const edited = read('.marigrove/canvas/a.md').replace('one', 'by hand');
  putFiles(folder(), { 'a.md': edited, '.versions/a/manifest.json': '[{"timestamp":' });
  expect(await versionsOf('a')).toEqual([]);

  await create({ title: 'B', identifier: 'a', content: 'two' });
  await create({ title: 'C', identifier: 'a', content: 'three' });
  expect(backups()).toEqual([edited]);
  expect(await versionsOf('a')).toHaveLength(2);
  const names = readdirSync(join(folder(), '.versions/a'));
  expect(names.filter((name) => name.startsWith('manifest.json.damaged'))).toHaveLength(1);
  expect(names.filter((name) => name.endsWith('.md'))).toHaveLength(3);
});

test.each(['../a', 'a/b', 'a\\b', '..', 'a\0'])('the identifier %j is refused', async (identifier) => {
  putFiles(vault, {
    '.marigrove/a.md': '---\ntitle: a\n---\n',
    '.marigrove/canvas/a/b.md': '---\ntitle: a\n---\n',
  });
  const notFound = { error: `Canvas not found: ${identifier}` };
  await expect(create({ title: 'x', identifier })).rejects.toThrow('cannot be the identifier of a canvas');
  expect(await call(readCanvasTool, { identifier })).toEqual(notFound);
  expect(await call(updateCanvasTool, { identifier, content: 'x' })).toEqual(notFound);
  expect(await call(publishCanvasTool, { identifier })).toEqual(notFound);
  expect(await versionsOf(identifier)).toEqual([]);
  expect(await versionOf(identifier, 0)).toBeNull();
  expect(read('.marigrove/a.md')).toBe('---\ntitle: a\n---\n');
});

test('nothing is published outside the vault, or made without one', async () => {
  await create({ title: '../../out', identifier: 'a' });
  await create({ title: 'out', identifier: 'b' });
  const publish = (identifier: string, targetFolder?: string) =>
    call(publishCanvasTool, { identifier, targetFolder });
  await expect(publish('a')).rejects.toThrow('Path outside vault');
  await expect(publish('b', '../elsewhere')).rejects.toThrow('Path outside vault');
  expect(await publish('b', join(vault, 'deep/er'))).toEqual({ publishedPath: 'deep/er/out.md' });

  await expect(create({ title: ' ' })).rejects.toThrow('A canvas needs a title');
  setConfig('canvasDir', 'Canvases');
  await create({ title: 'c', identifier: 'c' });
  expect(existsSync(join(vault, 'Canvases/c.md'))).toBe(true);
  setVaultPath('');
  await expect(create({ title: 'd' })).rejects.toThrow('Vault path not configured');
});

test('other programs can read the properties of a published document, and any title makes a name', async () => {
  for (const title of ['Market study: Q3', '市'.repeat(90), 'C #1']) {
    const { identifier } = await create({ title, identifier: `plan-${title.length}` });
    const { publishedPath } = await call(publishCanvasTool, { identifier });
    const [, properties = ''] = read(String(publishedPath)).split('---\n');
    expect(parse(properties)).toMatchObject({ title, tags: ['ai-output'] });
  }
});

test('a canvas that is not found is answered with those of the conversation', async () => {
  await create({ title: 'Plan', identifier: 'plan', conversationId: 'a' });
  await create({ title: 'Other', identifier: 'other', conversationId: 'b' });
  const canvases = [{ identifier: 'plan', title: 'Plan' }];
  expect(await call(by('a', updateCanvasTool), { identifier: 'garden-plan', content: 'x' })).toEqual({
    error: 'Canvas not found: garden-plan',
    canvases,
  });
});
