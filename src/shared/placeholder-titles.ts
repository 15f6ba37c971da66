import { shorten } from './cut-text';
import type { Language } from './types/settings';

/**
 * Placeholder titles, as they are stored and as a window says them: the first real title replaces them, and none of them
 * replaces a real one.
 */
const PLACEHOLDER_TITLES: Partial<Record<string, Record<Language, string>>> = {
  'New Session': { en: 'New Session', zh: '新对话' },
  'New Conversation': { en: 'New Conversation', zh: '新对话' },
  新对话: { en: 'New conversation', zh: '新对话' },
  '正在命名...': { en: 'Naming...', zh: '正在命名...' },
  'Naming...': { en: 'Naming...', zh: '正在命名...' },
};

export const isPlaceholderTitle = (title: string): boolean => Object.hasOwn(PLACEHOLDER_TITLES, title);

/** The title of a conversation as a window shows it. */
export const sayTitle = (title: string, language: Language): string =>
  isPlaceholderTitle(title) ? (PLACEHOLDER_TITLES[title]?.[language] ?? title) : title;

/** The fallback title, when no model generates one. */
export const titleFromText = (text: string): string => shorten(text, 30);
