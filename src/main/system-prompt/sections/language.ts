import { editableSection } from '../section';

export const languageSection = editableSection(
  'language',
  'Language',
  `# Language

默认使用中文（简体中文）回复。
如果用户使用其他语言交流，切换为该语言回复。`,
);
