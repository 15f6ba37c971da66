import { shorten } from '../../shared/cut-text';
import type { Skill } from './load-skills';

/** The catalogue goes along with every message, so neither one long skill nor a thousand short ones may fill it. */
const MAX_DESCRIPTION = 1000;
const MAX_DESCRIPTIONS = 60_000;

/** The section of the system prompt that lists the skills; empty when there are none. */
export function formatSkillsForPrompt(skills: Pick<Skill, 'name' | 'description'>[]): string {
  if (skills.length === 0) return '';
  const maxLength = Math.min(MAX_DESCRIPTION, Math.floor(MAX_DESCRIPTIONS / skills.length));
  const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
  return [
    '# Skills',
    '',
    'A skill holds instructions for one kind of task. When a task fits a description below, load that skill with `load_skill` before you begin, and follow it.',
    '',
    ...skills.map(
      ({ name, description }) => `- \`${onOneLine(name)}\`: ${shorten(onOneLine(description), maxLength)}`,
    ),
  ].join('\n');
}
