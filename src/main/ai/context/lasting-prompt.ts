import { isDeepStrictEqual } from 'node:util';

import type { PinnedMemories } from '../../system-prompt/sections/memory-pinned';

/** A system prompt with the parts from which it was made. */
export interface PromptParts {
  systemPrompt: string;
  /** What has to stay the same. */
  fixed: string;
  memories: PinnedMemories;
  /** One line for each. */
  skills: string[];
  /** Empty without one. The last line says how far it is. */
  goal: string;
}

/** The system prompts of the last conversations, by conversation id. */
const kept = new Map<string, PromptParts>();
const MAX_KEPT = 100;

/**
 * Keeps the system prompt of a conversation while all of it still holds, because any change of it invalidates the prompt
 * cache of the endpoint for the whole conversation. `news` is what it lacks, for the context of the question.
 */
export function keepPrompt(
  conversationId: string,
  now: PromptParts,
  readAllMemories: () => PinnedMemories,
): { systemPrompt: string; news: string } {
  const old = kept.get(conversationId);
  const news = old && newsSince(old, now, readAllMemories);
  kept.delete(conversationId);
  kept.set(conversationId, old && news !== undefined ? old : now);
  const [longestUnused] = kept.keys();
  if (kept.size > MAX_KEPT && longestUnused !== undefined) kept.delete(longestUnused);
  return old && news !== undefined
    ? { systemPrompt: old.systemPrompt, news }
    : { systemPrompt: now.systemPrompt, news: '' };
}

/** Undefined when something in the old prompt no longer holds. */
function newsSince(
  old: PromptParts,
  now: PromptParts,
  readAllMemories: () => PinnedMemories,
): string | undefined {
  const all = isDeepStrictEqual(old.memories, now.memories) ? now.memories : readAllMemories();
  const memory = newestSince(old.memories.memory, now.memories.memory, all.memory);
  const goal = goalSince(old.goal, now.goal);
  const user = newestSince(old.memories.user, now.memories.user, all.user);
  const isSame = old.fixed === now.fixed && isWithin(old.skills, now.skills);
  if (!isSame || !memory || !user || goal === undefined) return undefined;
  const memories = [...memory, ...user];
  const skills = now.skills.filter((line) => !old.skills.includes(line));
  return [
    memories.length > 0 && `# newMemories\nNewer than those in the system prompt:\n${memories.join('\n')}`,
    skills.length > 0 && `# newSkills\n${skills.join('\n')}`,
    goal,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** A goal that was set since, or how far it is by now; undefined when the old one is over. */
function goalSince(old: string, now: string): string | undefined {
  if (old === now) return '';
  if (old === '') return now;
  const [progress, ...goal] = now.split('\n').toReversed();
  const [, ...oldGoal] = old.split('\n').toReversed();
  return goal.join('\n') === oldGoal.join('\n') ? `# goalProgress\n${progress}` : undefined;
}

/** The memories that came on top of the old ones; undefined when one of those is gone or has another place. */
function newestSince(old: string[], now: string[], all: string[]): string[] | undefined {
  const added = now.filter((line) => !old.includes(line));
  const areOnTop = added.every((line, index) => line === now[index]);
  return areOnTop && isWithin(old, all) ? added : undefined;
}

/** Whether a list holds all lines of another, in the same order. */
function isWithin(lines: readonly string[], list: readonly string[]): boolean {
  let next = 0;
  for (const line of list) if (line === lines[next]) next += 1;
  return next === lines.length;
}
