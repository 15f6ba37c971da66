import type { Language } from '../../shared/types/settings';
import { getConfig } from './config-store';

export type Sentence = Record<Language, string>;

/** For texts that the main process writes and a person reads. */
export const inWindowLanguage = (sentence: Sentence): string =>
  sentence[getConfig('language') === 'zh' ? 'zh' : 'en'];
