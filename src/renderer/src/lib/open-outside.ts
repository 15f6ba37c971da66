import { toast } from 'sonner';

import { describeFailure } from '../../../shared/describe-failure';
import { getLanguage } from './language';
import { createLogger } from './logger';

const TEXT = { en: 'This could not be opened', zh: '无法打开' };

/*
 * What opens in another program. A computer may have none for it, and a click that does nothing leaves people in doubt.
 */

/** Files that a person wants to see in their own program: the preview would show source code or gibberish. */
export const opensOutside = (path: string): boolean =>
  /\.(html?|pdf|docx?|xlsx?|pptx?|od[pst]|epub|zip)$/i.test(path);

/** Opens a file of the vault with the program that the person has chosen for its kind. */
export const openFile = (path: string): Promise<void> => window.api.openFile(path).catch(reportUnopened);

/** Shows a file in the file manager. */
export const showInFolder = (path: string): Promise<void> =>
  window.api.showItemInFolder(path).catch(reportUnopened);

/** Opens a web page in the browser. */
export const openPage = (url: string): Promise<void> => window.api.openExternal(url).catch(reportUnopened);

function reportUnopened(error: unknown): void {
  createLogger('open').warn('Another program should have opened this:', error);
  const language = getLanguage();
  toast.error(TEXT[language], { description: describeFailure(error, language) });
}
