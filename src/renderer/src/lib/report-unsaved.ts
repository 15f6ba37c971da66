import { toast } from 'sonner';

import { getLanguage } from './language';
import { createLogger } from './logger';

const TEXT = { en: 'This could not be saved', zh: '未能保存' };

/** Shows an error for a failed optimistic update: `window.api.setTheme(theme).catch(reportUnsaved)`. */
export function reportUnsaved(error: unknown): void {
  createLogger('settings').error('A change could not be saved:', error);
  toast.error(TEXT[getLanguage()], { description: error instanceof Error ? error.message : undefined });
}
