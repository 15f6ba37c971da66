/*
 * Turns a failed save into a log entry and an error toast; as a `catch` handler it settles the
 * promise with undefined.
 */
import { toast } from 'sonner';

import { describeFailure } from '../../../shared/describe-failure';
import { getLanguage } from './language';
import { createLogger } from './logger';

const TEXT = { en: 'This could not be saved', zh: '未能保存' };

/** Shows an error for a failed optimistic update: `window.api.setTheme(theme).catch(reportUnsaved)`. */
export function reportUnsaved(error: unknown): void {
  createLogger('unsaved').error('A change could not be saved:', error);
  // Read once, so that title and description share a language.
  const language = getLanguage();
  toast.error(TEXT[language], { description: describeFailure(error, language) });
}
