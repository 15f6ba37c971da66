import type { Language } from '../../../../../shared/types/settings';
import { useLanguage } from '../../../lib/language';

/** For toasts that stay until somebody closes them: the language may change meanwhile. */
export const Says = ({ say }: { say: (language: Language) => string }) => say(useLanguage());
