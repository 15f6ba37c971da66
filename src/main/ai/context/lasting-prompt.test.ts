/*
 * Checks when `keepPrompt` may go on using the system prompt of a conversation and when it has to
 * replace it. Each test asks several times under one conversation id, because the outcome depends
 * on the parts kept from the earlier call.
 */
import { randomUUID } from 'node:crypto';

import { expect, test } from 'vitest';

import { keepPrompt, type PromptParts } from './lasting-prompt';

const OLD = { memory: ['- eats meat', '- lives in Bonn'], skills: ['# Skills', '- `tea`: Tea'] };

const partsOf = ({ memory, skills }: typeof OLD, changes: Partial<PromptParts> = {}): PromptParts => ({
  systemPrompt: [...memory, ...skills].join('\n'),
  fixed: '# Identity',
  memories: { memory, user: [] },
  skills,
  goal: '',
  ...changes,
});

// `all` is what the reader of all memories returns and equals the pinned ones unless given.
// `undefined` as news means that the new prompt is used. A memory that merely lost its pinned
// place is still in `all`, so the old prompt holds; an added memory must stand at the top, whereas
// a new skill may stand anywhere.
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
  ['a goal is set', { goal: '## Goal\nA book\n0/50' }, '## Goal\nA book\n0/50'],
  ['a setting is changed', { fixed: '# Identity\nYou are a gardener.' }, undefined],
])('when %s, the system prompt stays only if all of it still holds', (_, changes, news) => {
  // The kept prompts live in the module across tests, so a fresh id keeps one case from seeing the
  // parts of another.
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

test('a goal stays in the system prompt until it is over', () => {
  const id = randomUUID();
  const ask = (goal: string) => {
    const now = partsOf(OLD, { systemPrompt: goal, goal });
    return keepPrompt(id, now, () => now.memories);
  };
  // The order matters, as each call builds on the one before. At 7/50 only the last line differs,
  // so the old prompt stays and the progress becomes news; another goal or none replaces the
  // prompt.
  expect(['A book\n0/50', 'A book\n7/50', 'A song\n0/50', ''].map(ask)).toEqual([
    { systemPrompt: 'A book\n0/50', news: '' },
    { systemPrompt: 'A book\n0/50', news: '# goalProgress\n7/50' },
    { systemPrompt: 'A song\n0/50', news: '' },
    { systemPrompt: '', news: '' },
  ]);
});
