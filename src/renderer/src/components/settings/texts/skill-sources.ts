/**
 * Supplies the words about skills that belong to other agents' directories, in both languages.
 */
const en = {
  skillsTitle: 'Skills Compatibility',
  skillsDesc: 'Load read-only skills from external agent directories.',
  skillsNotLoaded: 'These skills are not loaded yet. Marigrove only remembers your choice.',
  skillsCompatNote: 'Compat skills are read-only. Manage them through their respective tools.',
  skillsIdPrefix: 'Skill IDs are prefixed (e.g. ',
};

/**
 * The text skillsIdPrefix stops inside an open bracket, so the example and the closing bracket
 * come from whoever shows it. The bracket is full-width here and plain in English.
 */
const zh: typeof en = {
  skillsTitle: '技能兼容性',
  skillsDesc: '从外部代理目录加载只读技能。',
  skillsNotLoaded: '目前尚不会加载这些技能，仅保存你的选择。',
  skillsCompatNote: '兼容技能为只读。请通过各自的管理工具操作。',
  skillsIdPrefix: '技能 ID 会加前缀（例如 ',
};

/**
 * Both halves say that only the choice is remembered; the two must change together once such
 * skills are loaded.
 */
export const SKILL_SOURCES_TEXT = { en, zh };
