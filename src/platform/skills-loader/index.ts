export { formatSkillsForPrompt } from './format-skills';
export { loadSkills, type Skill } from './load-skills';
export { readSkillProperties } from './read-skill-properties';
