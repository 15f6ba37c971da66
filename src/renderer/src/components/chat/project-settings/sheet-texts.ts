/**
 * Holds the English and Chinese wording of the skills sheet as two flat tables with the same keys,
 * joined in TEXT under their language codes.
 */
const en = {
  title: 'Project Skills Hatchery',
  close: 'Close',
  loading: 'Loading…',
  incubating: 'Incubating',
  standby: 'Standby',
  noDescription: 'No description',
  evolved: 'Evolved ×{n}',
  hint: 'Select a skill rune on the right to start.',
  sockets: 'Hatchery Sockets',
  codex: 'Available Skill Codex',
  search: 'Search runes…',
  noSkills: 'No skills found',
  noMatch: 'No matching available skills',
  socket: 'Socket',
  remove: 'Remove from socket',
  putIn: 'Add a skill to a socket',
  emptySocket: 'Empty socket',
  question: 'What is Self-Evolve Incubation?',
  explanation:
    'Skills placed in sockets are permitted to self-improve via the Agent in this project. All updates are auto-archived.',
};

/**
 * The type comes from the English table, so a key that is missing or misspelt here fails to
 * compile. The placeholder {n} is not checked by the type and has to be kept by hand.
 */
const zh: typeof en = {
  title: '项目技能孵化舱',
  close: '关闭',
  loading: '加载中…',
  incubating: '孵化进化中',
  standby: '待机空置',
  noDescription: '无描述',
  evolved: '已进化 {n} 次',
  hint: '选择右下法典技能放入巢穴即可启动自进化。',
  sockets: '孵化巢穴插槽',
  codex: '可用技能法典',
  search: '搜索法典符文…',
  noSkills: '暂无可用技能',
  noMatch: '无匹配或已被全部嵌入',
  socket: '嵌入插槽',
  remove: '移出巢穴',
  putIn: '放入技能到巢穴',
  emptySocket: '空插槽',
  question: '什么是自进化孵化？',
  explanation:
    '装载在插槽中的技能，允许 Agent 在与该项目的对话交互中利用 update_skill 自动优化与丰富其功能。重写前会自动留存归档以支持回滚。',
};

/**
 * The keys are the language codes by which a table is looked up.
 */
export const TEXT = { en, zh };
