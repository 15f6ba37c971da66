import { formatSkillsForPrompt } from '../../../platform/skills-loader';
import type { Goal } from '../../../shared/types/goals';
import { buildGoalPromptSection } from '../../goal/goal-service';
import { listOfferedSkills } from '../../skills/offered-skills';
import { buildStaticSystemPrompt } from '../../system-prompt/build-system-prompt';
import { loadCustomization } from '../../system-prompt/storage';

interface PromptOptions {
  /** The goal that the run pursues, while it is active. */
  goal?: Goal;
  /** Filters the enabled skills. */
  isOffered?: (skillName: string) => boolean;
}

/**
 * Builds the system prompt of a run. It stays the same from question to question, with the static part first, so that endpoints
 * can use their prompt cache: what changes with each question belongs to the context of that.
 */
export async function buildRunPrompt(
  vaultPath: string,
  { goal, isOffered = () => true }: PromptOptions = {},
): Promise<string> {
  const customization = vaultPath ? await loadCustomization(vaultPath) : undefined;
  const skills = vaultPath ? await listOfferedSkills(vaultPath) : [];
  const catalogue = formatSkillsForPrompt(skills.filter(({ name }) => isOffered(name)));
  const { content } = buildStaticSystemPrompt(customization);
  return [content + buildGoalPromptSection(goal), catalogue].filter(Boolean).join('\n\n');
}
