import { formatSkillsForPrompt } from '../../../platform/skills-loader';
import type { Goal } from '../../../shared/types/goals';
import { buildGoalPromptSection } from '../../goal/goal-service';
import { listOfferedSkills } from '../../skills/offered-skills';
import { buildStaticSystemPrompt } from '../../system-prompt/build-system-prompt';
import {
  describeMissingMemory,
  memoryPinnedSection,
  readPinnedMemories,
} from '../../system-prompt/sections/memory-pinned';
import { loadCustomization } from '../../system-prompt/storage';
import { keepPrompt } from './lasting-prompt';

interface PromptOptions {
  /** A conversation keeps its system prompt as long as possible. */
  conversationId?: string;
  /** The goal that the run pursues, while it is active. */
  goal?: Goal;
  /** Filters the enabled skills. */
  isOffered?: (skillName: string) => boolean;
}

/**
 * Builds the system prompt of a run. The static part comes first, so that endpoints can use their prompt cache. `news` is
 * for the context of the question: what has come since the conversation got its system prompt.
 */
export async function buildRunPrompt(
  vaultPath: string,
  { conversationId, goal, isOffered = () => true }: PromptOptions = {},
): Promise<{ systemPrompt: string; news: string }> {
  const customization = vaultPath ? await loadCustomization(vaultPath) : undefined;
  const skills = vaultPath ? await listOfferedSkills(vaultPath) : [];
  const catalogue = formatSkillsForPrompt(skills.filter(({ name }) => isOffered(name)));
  const { content, sections } = buildStaticSystemPrompt(customization);
  const goalSection = buildGoalPromptSection(goal);
  const systemPrompt = [content + goalSection, catalogue].filter(Boolean).join('\n\n');
  if (!conversationId) return { systemPrompt, news: '' };

  const others = sections.filter(({ id }) => id !== memoryPinnedSection.id);
  const fixed = [describeMissingMemory(), ...others.map((section) => section.content)];
  const parts = {
    systemPrompt,
    fixed: fixed.join('\n'),
    memories: readPinnedMemories(),
    skills: catalogue.split('\n'),
    goal: goalSection.trim(),
  };
  return keepPrompt(conversationId, parts, () => readPinnedMemories({ isAll: true }));
}
