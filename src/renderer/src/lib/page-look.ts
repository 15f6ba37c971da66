import { useSyncExternalStore } from 'react';

const root = document.documentElement;

function followLook(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(root, { attributes: true, attributeFilter: ['class'] });
  return () => observer.disconnect();
}

/**
 * The classes of the current theme as a text. It renders the component again at a change of theme, for canvas drawings
 * that cannot use CSS variables.
 */
export const usePageLook = (): string =>
  useSyncExternalStore(followLook, () =>
    [...root.classList].filter((name) => name === 'dark' || /^theme-(?!transition)/.test(name)).join(' '),
  );

export const useDarkMode = (): boolean =>
  useSyncExternalStore(followLook, () => root.classList.contains('dark'));
