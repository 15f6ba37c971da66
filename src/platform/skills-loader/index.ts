export { formatSkillsForPrompt } from './format-skills';
export { loadSkills, type Skill } from './load-skills';
export { readSkillProperty } from './read-skill-property';
