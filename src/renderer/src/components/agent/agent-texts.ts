/*
 * Holds the English and Chinese texts for the prompt sections and translates the titles of the
 * sections. The exported tables are keyed by language, so a component reaches its texts with one
 * lookup.
 */
import type { Language } from '../../../../shared/types/settings';

const listEn = { systemPrompt: 'System Prompt', customized: 'Customized' };
/**
 * The type is taken from the English table, so a key that is missing here fails the type check.
 */
const listZh: typeof listEn = { systemPrompt: '系统提示词', customized: '已自定义' };

const viewEn = {
  failedToLoadSections: 'Failed to load system prompt sections',
  unsavedChanges: 'You have unsaved changes. Discard and continue?',
};
const viewZh: typeof viewEn = {
  failedToLoadSections: '加载系统提示词部分失败',
  unsavedChanges: '您有未保存的更改。放弃并继续吗？',
};

const editorEn = {
  selectSection: 'Select a section to edit',
  loading: 'Loading...',
  enterCustomContent: 'Enter custom content...',
  failedToLoadSection: 'Failed to load section',
  save: 'Save',
  saving: 'Saving...',
  saved: 'Saved',
  failedToSave: 'Failed to save',
  resetToDefault: 'Reset to default',
  resetToDefaultConfirm: 'Reset to default? Your changes will be lost.',
  failedToReset: 'Failed to reset',
};
const editorZh: typeof editorEn = {
  selectSection: '选择一个部分进行编辑',
  loading: '加载中...',
  enterCustomContent: '输入自定义内容...',
  failedToLoadSection: '加载部分失败',
  save: '保存',
  saving: '保存中...',
  saved: '已保存',
  failedToSave: '保存失败',
  resetToDefault: '重置为默认',
  resetToDefaultConfirm: '重置为默认？您的更改将丢失。',
  failedToReset: '重置失败',
};

/** The Chinese names of the sections by their ids; the English ones come from the main process. */
const TITLES_ZH: Partial<Record<string, string>> = {
  identity: '身份',
  'output-style': '输出风格',
  principles: '原则',
  language: '语言',
};

/**
 * Answers with a copy and leaves the given section as it is. In 'zh' the id 'principles' gets the
 * title '原则'; an id without an entry, or another language, keeps the title it came with.
 */
export const saySection = <Section extends { id: string; title: string }>(
  section: Section,
  language: Language,
): Section => ({ ...section, title: (language === 'zh' && TITLES_ZH[section.id]) || section.title });

export const LIST_TEXT = { en: listEn, zh: listZh };
export const VIEW_TEXT = { en: viewEn, zh: viewZh };
export const EDITOR_TEXT = { en: editorEn, zh: editorZh };
