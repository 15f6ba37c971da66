import { randomUUID } from 'node:crypto';

import { expect, test } from 'vitest';

import { keepPrompt, type PromptParts } from './lasting-prompt';

const OLD = { memory: ['- eats meat', '- lives in Bonn'], skills: ['# Skills', '- `tea`: Tea'] };

const partsOf = ({ memory, skills }: typeof OLD, changes: Partial<PromptParts> = {}): PromptParts => ({
  systemPrompt: [...memory, ...skills].join('\n'),
  fixed: '# Identity',
  memories: { memory, user: [] },
  skills,
  progress: '',
  ...changes,
});

test.each<
  [string, Partial<typeof OLD> & { all?: string[] } & Partial<PromptParts>, news: string | undefined]
>([
  ['nothing has changed', {}, ''],
  [
    'a memory is new',
    { memory: ['- has a cat', '- eats meat', '- lives in Bonn'] },
    '# newMemories\nNewer than those in the system prompt:\n- has a cat',
  ],
  [
    'new memories leave no room for an old one',
    { memory: ['- has a cat', '- eats meat'], all: ['- has a cat', '- eats meat', '- lives in Bonn'] },
    '# newMemories\nNewer than those in the system prompt:\n- has a cat',
  ],
  ['a memory is deleted', { memory: ['- lives in Bonn'] }, undefined],
  ['a memory is changed', { memory: ['- eats fish', '- lives in Bonn'] }, undefined],
  ['an old memory counts as new again', { memory: ['- lives in Bonn', '- eats meat'] }, undefined],
  ['an older memory is pinned', { memory: ['- eats meat', '- lives in Bonn', '- is 40'] }, undefined],
  ['a skill is new', { skills: ['# Skills', '- `nap`: Nap', '- `tea`: Tea'] }, '# newSkills\n- `nap`: Nap'],
  ['a skill is gone', { skills: ['# Skills'] }, undefined],
  ['the goal is further', { progress: '（进度 2/50 轮）' }, '# goalProgress\n（进度 2/50 轮）'],
  ['a setting is changed', { fixed: '# Identity\nYou are a gardener.' }, undefined],
])('when %s, the system prompt stays only if all of it still holds', (_, changes, news) => {
  const id = randomUUID();
  const first = partsOf(OLD);
  const { memory = OLD.memory, skills = OLD.skills, all = memory, ...others } = changes;
  keepPrompt(id, first, () => first.memories);
  const now = partsOf({ memory, skills }, others);
  expect(keepPrompt(id, now, () => ({ memory: all, user: [] }))).toEqual(
    news === undefined
      ? { systemPrompt: now.systemPrompt, news: '' }
      : { systemPrompt: first.systemPrompt, news },
  );
});
