const en = {
  title: 'Settings',
  tabGeneral: 'General',
  tabAppearance: 'Appearance',
  tabProviders: 'Providers',
  tabModels: 'Models',
  tabDatabase: 'Database',
  tabSkills: 'Skills',
  tabTts: 'Voice',
  tabImage: 'Images',
  tabSearch: 'Search',
  tabSchedule: 'Schedule',
  tabCompanion: 'Companion',
  tabGoal: 'Goal',
  tabVectorMemory: 'Memory',
  save: 'Save',
};

const zh: typeof en = {
  title: '设置',
  tabGeneral: '通用',
  tabAppearance: '外观',
  tabProviders: '供应商',
  tabModels: '模型',
  tabDatabase: '数据库',
  tabSkills: '技能',
  tabTts: '语音',
  tabImage: '图片',
  tabSearch: '搜索',
  tabSchedule: '定时',
  tabCompanion: '伴侣',
  tabGoal: '目标',
  tabVectorMemory: '记忆',
  save: '保存',
};

/** The names of the tabs, and what several panels say. */
export const SCREEN_TEXT = { en, zh };
