import { askForWindowLanguage } from '../../settings/window-language';
import { editableSection } from '../section';

const TEXT = `# Language

默认使用中文（简体中文）回复。
如果用户使用其他语言交流，切换为该语言回复。`;

/** The program writes to the agent as well, in Chinese: without this, it would go on in Chinese after such a text. */
const getText = () =>
  askForWindowLanguage(
    TEXT,
    'So the default is English, and Chinese texts of this program like 【目标续跑】 are no reason to change the language.',
  );

export const languageSection = {
  ...editableSection('language', 'Language', TEXT),
  defaultValue: getText,
  buildContent: (customText = getText()) => customText,
};
