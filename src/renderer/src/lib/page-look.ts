import { useSyncExternalStore } from 'react';

const root = document.documentElement;

function followLook(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(root, { attributes: true, attributeFilter: ['class'] });
  return () => observer.disconnect();
}

/** Another text for another colour theme or mode; for drawings that cannot use the style sheet's colours. */
export const usePageLook = (): string =>
  useSyncExternalStore(followLook, () =>
    [...root.classList].filter((name) => name === 'dark' || /^theme-(?!transition)/.test(name)).join(' '),
  );

export const useDarkMode = (): boolean =>
  useSyncExternalStore(followLook, () => root.classList.contains('dark'));
