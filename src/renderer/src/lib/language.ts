import { useSyncExternalStore } from 'react';

import type { Language } from '../../../shared/types/settings';

export function detectSystemLanguage(): Language {
  return (navigator.language || 'en').startsWith('zh') ? 'zh' : 'en';
}

let current: Language = detectSystemLanguage();
const listeners = new Set<() => void>();

/** Reads the language of the settings and follows its changes. Render only after it resolves. */
export async function initLanguage(): Promise<void> {
  const bridge: Partial<Window['api']> | undefined = window.api; // a page opened in a plain browser has none
  if (!bridge?.getConfig) return;
  window.internal?.onLanguageChanged(setPageLanguage);
  const [language, vaultPath] = await Promise.all([
    bridge.getConfig('language').catch(() => undefined),
    bridge.getConfig('vaultPath').catch(() => undefined),
  ]);
  // English is also the default: before a vault is chosen nobody has had the choice, and the system's language holds.
  setPageLanguage(language === 'zh' || (language === 'en' && vaultPath) ? language : current);
}

/** Also tells the browser which glyphs, quotes and line breaks to use. */
export function setPageLanguage(language: Language): void {
  document.documentElement.lang = language === 'zh' ? 'zh-CN' : 'en';
  if (language === current) return;
  current = language;
  for (const listener of listeners) listener();
}

/** The locale for dates, times and numbers. */
export const localeOf = (language: Language): string => (language === 'zh' ? 'zh-CN' : 'en-US');

/** The window's language at this moment, for code that runs outside a component. */
export const getLanguage = (): Language => current;

/** The window's language. A component that uses it is drawn again when a person chooses another one. */
export function useLanguage(): Language {
  return useSyncExternalStore(
    (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    () => current,
  );
}

/** The entry of a table of texts in the window's language: `const text = useText({ en, zh })`. */
export const useText = <Text>(texts: Record<Language, Text>): Text => texts[useLanguage()];
