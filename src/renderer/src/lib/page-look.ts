import { useSyncExternalStore } from 'react';

const root = document.documentElement;

function followLook(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(root, { attributes: true, attributeFilter: ['class'] });
  return () => observer.disconnect();
}

/** The current theme classes as a text, which changes with the theme: for drawings that cannot use CSS variables. */
export const usePageLook = (): string =>
  useSyncExternalStore(followLook, () =>
    [...root.classList].filter((name) => name === 'dark' || /^theme-(?!transition)/.test(name)).join(' '),
  );
