import type { Language } from '../../shared/types/settings';
import { getConfig } from './config-store';

export type Sentence = Record<Language, string>;

/** For texts that the main process writes and a person reads. */
export const inWindowLanguage = (sentence: Sentence): string =>
  sentence[getConfig('language') === 'zh' ? 'zh' : 'en'];

/**
 * For prompts whose answer a person reads: the prompts are Chinese, and most models answer in the language in which they
 * are asked. In an English window one more line asks for English: "Write the summary in English."
 */
export const askForWindowLanguage = (prompt: string, request: string): string =>
  prompt + inWindowLanguage({ en: `\nThe user reads English. ${request}`, zh: '' });
