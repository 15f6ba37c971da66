/*
 * Checks how a model's raw answer becomes an analysis. `play` puts a fake `aiGenerateText` on
 * `window.api`, and `analyse` sends one canned answer through `analyzeDocument`, so that parsing,
 * the folder check and the hidden-folder filter run together. The last two tests look at the
 * prompt that goes out and at a request that rejects.
 */
import { expect, test, vi } from 'vitest';

import { PARAService } from './PARAService';

const FOLDERS = ['Projects', 'Projects/AI'];
const play = (aiGenerateText: () => Promise<string>) => Object.assign(window, { api: { aiGenerateText } });
const analyse = (answer: string, folders = FOLDERS) => {
  play(async () => answer);
  return new PARAService().analyzeDocument('Text', [], '', folders);
};

test('suggested folders get the spelling of those that exist, and hidden ones are refused', async () => {
  // The model claims here that no folder is new, so a `true` in the result comes from the check
  // against `FOLDERS`.
  const suggest = (...folders: string[]) =>
    JSON.stringify({ folderSuggestions: folders.map((folder) => ({ folder, isNew: false })) });
  const answer = suggest(
    'projects\\ai\\\n',
    '/Projects/AI/\n Agents',
    'Reading\nBooks /  New',
    'Projects/.drafts',
    '../x',
    '',
  );
  const { folderSuggestions } = await analyse(answer);
  // Six suggestions go in and four come out: `Projects/.drafts` and `../x` are dropped, while the
  // empty path stays and counts as new because it is not in `FOLDERS`.
  expect(folderSuggestions.map(({ folder, isNew }) => [folder, isNew])).toEqual([
    ['Projects/AI', false],
    ['Projects/AI/Agents', false], // inside a folder that exists, the model's word stands
    ['Reading Books/New', true],
    ['', true],
  ]);
});

/**
 * The blank tag goes before the cut to three, so `#3` still gets in and `#4` does not.
 */
const TAGS = ['#1', ' # ', '#2', '#3', '#4'];
const UNREADABLE = { folderSuggestions: [], tags: [], reason: '无法解析 AI 返回的 JSON 数据' };

test.each([
  [
    `\`\`\`json\n${JSON.stringify({ tags: TAGS, reason: 'R' })}\n\`\`\``,
    { tags: ['#1', '#2', '#3'], reason: 'R' },
  ],
  ['{"folderSuggestions": "none", "tags": [1]}', { tags: ['1'], reason: '' }],
  ['Here you are: {"tags": []}', UNREADABLE],
  ['null', UNREADABLE],
  ['{"folderSuggestions": [null]}', UNREADABLE],
])('reads the answer %j', async (answer, expected) => {
  // A failure carries no `newTags`, whereas a readable answer has a list even if the model sent
  // none.
  expect(await analyse(answer)).toEqual(
    expected === UNREADABLE ? expected : { folderSuggestions: [], newTags: [], ...expected },
  );
});

test('the model is told what the note is called', async () => {
  const ask = vi.fn<(request: { prompt: string }) => Promise<string>>(async () => '{}');
  Object.assign(window, { api: { aiGenerateText: ask } });
  await new PARAService().analyzeDocument('hunter2', [], '', [], 'Wifi password.md');
  expect(ask.mock.calls[0]?.[0].prompt).toMatch(/Wifi password\.md[^]+hunter2/);
});

test('a failed request becomes the reason', async () => {
  play(() => Promise.reject(new Error('No key')));
  const analysis = await new PARAService().analyzeDocument('Text', [], '');
  expect(analysis).toEqual({ folderSuggestions: [], tags: [], reason: '分析失败: No key' });
});
