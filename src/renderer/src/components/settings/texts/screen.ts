const en = {
  title: 'Settings',
  save: 'Save',
};

const zh: typeof en = {
  title: '设置',
  save: '保存',
};

/** What several panels say. */
export const SCREEN_TEXT = { en, zh };
