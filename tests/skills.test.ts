/*
 * Follows skills from their installation to the model: which ones the system prompt offers, how
 * the agent creates and changes them through tool calls, and how they are sorted and reset. A test
 * queues the model's answers, speaks in a conversation and inspects the last request, which holds
 * the prompt, the messages and the tool results. One program and vault serve all the tests in
 * order, and the last test expects the skill that the second one made and renamed.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeAll, expect, test, vi } from 'vitest';

import type { SkillListItem } from '../src/shared/types/skills';
import type { App } from './support/app';
import { startChatting, startConversation } from './support/conversation';
import type { ModelEndpoint } from './support/model-endpoint';

const SCENARIOS = new URL('../src/renderer/src/components/chat/empty-state/scenarios.ts', import.meta.url);

let vault: string;
let model: ModelEndpoint;
let app: App;
beforeAll(async () => {
  ({ vault, model, app } = await startChatting());
  // Waits for the last preset skill: they are installed in alphabetical order.
  await vi.waitFor(async () => expect(await listed()).toContain('write-from-notes'), 20_000);
});

/**
 * Includes disabled skills, which are missing from what the prompt offers.
 */
const listed = async () => (await app.api('skillList')).map(({ id }) => id);
const call = (name: string, args: Record<string, unknown>) => ({ toolCalls: [{ name, args }] });
/** The skills that the last system prompt offered. */
const offered = () =>
  [...(model.requests.at(-1)?.system.matchAll(/^- `([^`]+)`: /gm) ?? [])].map(([, name]) => name);

test('every skill that the program names is there from the start', async () => {
  // Filtering for incomplete skills and expecting none makes a failure print the ones at fault.
  const isIncomplete = ({ stage, category, tags, isPreset }: SkillListItem) =>
    !stage || !category || !tags || !isPreset;
  expect((await app.api('skillList')).filter(isIncomplete)).toEqual([]);

  // Gives each search service a key, and the blocks below set up images and speech, so that skills
  // which depend on a service can be offered too.
  for (const provider of (await app.api('searchGetProviders')).providers) {
    await app.api('searchSaveProvider', { ...provider, apiKey: 'k' });
  }
  for (const provider of (await app.api('imageGetProviders')).providers) {
    await app.api('imageSaveProvider', { ...provider, apiKey: 'k', active: true });
  }
  mkdirSync(join(vault, '.marigrove/tts-providers'), { recursive: true });
  writeFileSync(join(vault, '.marigrove/tts-providers/_active.json'), '{"provider":"minimax"}');
  model.reply('Hello.');
  await (await startConversation(app)).say('Hi');

  const prompts = readFileSync(SCENARIOS, 'utf8') + model.requests.at(-1)?.system;
  // Each match fills one of the three groups and leaves the others undefined, which the filter
  // drops: skillId: "pptx" yields just pptx. The set removes repetitions.
  const named = new Set(
    [...prompts.matchAll(/「([a-z\d-]+)」|skillId: "([a-z-]+)"|Skill: `([a-z-]+)`/g)].flatMap(
      ([, ...names]) => names.filter(Boolean),
    ),
  );
  // Guards the next check, which would pass on an empty list if the pattern no longer found
  // anything.
  expect([...named]).toEqual(expect.arrayContaining(['pptx', 'jina-reader', 'nano-banana-image']));
  expect([...named].filter((name) => !offered().includes(name))).toEqual([]);
});

test('a skill that the agent made grows with a project, and what it became can be taken back', async () => {
  mkdirSync(join(vault, '1. Project/Garden'), { recursive: true });
  const skill = { name: 'Tomato care', description: 'When tomatoes need help', content: 'Water daily.' };
  model.reply(call('create_skill', skill), 'Made.');
  await (await startConversation(app)).say('Make a skill of this.');

  const talk = await startConversation(app);
  await app.api('projectSet', talk.sessionId, 'Garden');
  const inGarden = { context: { projectId: 'Garden' } };
  const change = call('update_skill', { skillId: 'tomato-care', content: 'Water every other day.' });
  model.reply(change, 'I may not.');
  await talk.say('Remember: every other day.', inGarden);
  // Being offered and being open to change are separate: the skill stands in the prompt, yet the
  // update is refused until the project incubates it.
  expect(offered()).toContain('tomato-care');
  expect(model.requests.at(-1)?.toolResults).toEqual([
    expect.stringContaining('is not incubating in project'),
  ]);

  await app.api('incubatingSet', 'Garden', ['tomato-care']);
  // One message uses up all three answers in order: load, update, closing words. The last request
  // therefore carries two tool results, the old text and the success.
  model.reply(call('load_skill', { skillId: 'tomato-care' }), change, 'Done.');
  await talk.say('And now?', inGarden);
  // The class [^] also matches line breaks, so the skill may stand some lines below the heading.
  expect(model.requests.at(-1)?.messages.some(({ text }) => /孵化[^]*- tomato-care/.test(text))).toBe(true);
  const results = model.requests.at(-1)?.toolResults.map((text) => JSON.parse(text));
  expect(results).toMatchObject([{ content: 'Water daily.' }, { ok: true }]);

  const text = async () => (await app.api('skillLoad', 'tomato-care'))?.promptTemplate;
  expect(await text()).toBe('Water every other day.');
  // The update has kept the earlier text as a version, so restoring it brings back "Water daily."
  const [version] = await app.api('skillVersionsList', 'tomato-care');
  expect((await app.api('incubatingProgress', 'Garden'))['tomato-care']?.versionCount).toBe(1);
  expect(await app.api('skillVersionsRestore', 'tomato-care', version?.timestamp ?? '')).toBe(true);
  expect(await text()).toBe('Water daily.');

  await app.api('skillUpdateMeta', 'tomato-care', { enabled: false });
  model.reply('Hello.');
  // A new conversation shows what the prompt offers from now on. The disabled skill is gone from
  // it but remains installed.
  await (await startConversation(app)).say('Hi');
  expect(offered()).not.toContain('tomato-care');
  expect(await listed()).toContain('tomato-care');

  model.reply(call('update_skill', { skillId: 'tomato-care', name: 'Care of tomatoes' }), 'Renamed.');
  await talk.say('Give it a better name.', inGarden);
  const renamed = JSON.parse(model.requests.at(-1)?.toolResults.at(-1) ?? '');
  expect(renamed).toMatchObject({ ok: true });
  // The id follows the name, so the skill is looked up by the id that the tool reports and no
  // longer as tomato-care.
  expect(await listed()).toContain(renamed.skillId);
});

test('the model sorts all skills, and unusable answers change nothing', async () => {
  const categories = async () => (await app.api('skillList')).map(({ category }) => category);
  const before = await categories();
  // A phrase from the sorting prompt picks the request to answer, so these answers do not depend
  // on the order of the queue.
  const asked = /可选类别: automation, writing/;
  // The four cases are a refusal by the server, plain words, two objects that are not valid JSON
  // together, and a display name where the id "brainstorming" was needed.
  for (const [answer, message] of [
    [{ status: 401, body: 'no' }, 'API 返回 401: no'],
    ['Sorry.', 'LLM 响应无法解析为 JSON。原始响应:\nSorry.'],
    ['{"a": 1} {"b": 2}', 'JSON 解析失败'],
    ['{"Brainstorming": "creative"}', 'LLM 返回的 JSON 没有匹配到任何技能 ID'],
  ] as const) {
    model.replyTo(asked, answer);
    await expect(app.api('skillAutoClassify')).rejects.toThrow(message);
  }
  expect(await categories()).toEqual(before);

  // The words and the code fence around the JSON are tolerated, and the unknown id is dropped
  // without spoiling the known one.
  model.replyTo(asked, 'Here:\n```json\n{"brainstorming": "creative", "unknown": "writing"}\n```');
  expect(await app.api('skillAutoClassify')).toEqual({ brainstorming: 'creative' });
  const skill = (await app.api('skillList')).find(({ id }) => id === 'brainstorming');
  expect(skill).toMatchObject({ category: 'creative', isPreset: true });
});

test('preset skills keep what people make of them until they are reset', async () => {
  const file = join(app.home, '.marigrove/skills/brainstorming/SKILL.md');
  const shipped = readFileSync(file, 'utf8');
  // The file is changed on disk, and the restart then shows that installing the presets does not
  // overwrite it.
  writeFileSync(file, shipped.replace('# 头脑风暴', '# Mine'));
  await app.restart();
  expect((await app.api('skillLoad', 'brainstorming'))?.promptTemplate).toMatch(/^# Mine/);

  expect(await app.api('searchResetPresetSkills')).toMatchObject({ success: true, skipped: [], errors: [] });
  expect(readFileSync(file, 'utf8')).toBe(shipped);
  // The reset concerns presets only, so the skill that the agent made must still be there.
  expect(await listed()).toContain('care-of-tomatoes');
});
