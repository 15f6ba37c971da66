import { formatSkillsForPrompt } from '../../../platform/skills-loader';
import type { Goal } from '../../../shared/types/goals';
import { buildGoalPromptSection } from '../../goal/goal-service';
import { loadMarigroveSkills } from '../../skills/skill-loader';
import { getAllSkillMeta } from '../../skills/skill-meta-store';
import { buildStaticSystemPrompt } from '../../system-prompt/build-system-prompt';
import { loadCustomization } from '../../system-prompt/storage';

interface PromptOptions {
  /** The goal that the run pursues, while it is active. */
  goal?: Goal;
  /** Offers only some of the skills that are switched on. */
  isOffered?: (skillName: string) => boolean;
}

/** The system prompt of a run: the frozen part first, so that endpoints can keep what they have read. */
export async function buildRunPrompt(
  vaultPath: string,
  { goal, isOffered = () => true }: PromptOptions = {},
): Promise<string> {
  const customization = vaultPath ? await loadCustomization(vaultPath) : undefined;
  const skills = vaultPath ? enabledSkills(vaultPath).filter(({ name }) => isOffered(name)) : [];
  const catalogue = formatSkillsForPrompt(skills);
  const frozen = buildStaticSystemPrompt(customization).content + buildGoalPromptSection(goal);
  return catalogue ? `${frozen}\n\n${catalogue}` : frozen;
}

function enabledSkills(vaultPath: string) {
  const meta = getAllSkillMeta();
  return loadMarigroveSkills(vaultPath).filter(({ name }) => meta[name]?.enabled !== false);
}
