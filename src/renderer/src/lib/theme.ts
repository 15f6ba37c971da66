import type { ColorTheme, ResolvedTheme } from '../../../shared/types/settings';

import darkCode from '../styles/palettes/code-dark.css?url&no-inline';
import lightCode from '../styles/palettes/code-light.css?url&no-inline';

const TRANSITION_MS = 300;
const COLOR_THEMES = ['reredorid', 'cupertino', 'gruvbox', 'aurora', 'linear'];
const root = document.documentElement;
let transition: ReturnType<typeof setTimeout> | undefined;

/** Resolves when the page wears its colours and follows every later change; nothing should be drawn before that. */
export async function initTheme(): Promise<void> {
  const bridge: Partial<Window['api']> | undefined = window.api; // a page opened in a plain browser has none
  if (!bridge?.getTheme) return;
  // The page must open whatever the settings say: a question that fails leaves the look as it is.
  await bridge.getTheme().then(({ resolved }) => applyTheme(resolved), ignore);
  bridge.onThemeChanged?.(applyTheme);
  if (!bridge.getColorTheme) return;
  await bridge.getColorTheme().then(applyColorTheme, ignore);
  bridge.onColorThemeChanged?.(applyColorTheme);
}

const ignore = () => {};

export function applyTheme(resolved: ResolvedTheme): void {
  const wear = () => {
    root.classList.toggle('dark', resolved === 'dark');
    loadHighlightTheme(resolved);
    root.dataset.themeReady = '1';
    rememberLook();
  };
  if (!root.dataset.themeReady) return wear();
  root.classList.add('theme-transition');
  clearTimeout(transition);
  transition = setTimeout(() => root.classList.remove('theme-transition'), TRANSITION_MS);
  fadeTo(wear);
}

/** Fades from a picture of the page to the next one: one thing to animate, not every text and edge by itself. */
function fadeTo(change: () => void): void {
  if (!document.startViewTransition) return change();
  document.startViewTransition(change).ready.catch(ignore); // a hidden window changes without it
}

export function applyColorTheme(colorTheme: ColorTheme | ''): void {
  root.classList.remove(...COLOR_THEMES.map((name) => `theme-${name}`));
  if (colorTheme && colorTheme !== 'reredorid') root.classList.add(`theme-${colorTheme}`);
  rememberLook();
}

/** Swaps the colours of highlighted code. */
export function loadHighlightTheme(resolved: string): void {
  document.getElementById('hljs-theme')?.remove();
  const link = document.createElement('link');
  link.id = 'hljs-theme';
  link.rel = 'stylesheet';
  link.href = resolved === 'dark' ? darkCode : lightCode;
  document.head.append(link);
}

/** For first-look.js, which dresses the next window before anyone can be asked. */
function rememberLook(): void {
  const look = [...root.classList].filter((name) => name !== 'theme-transition').join(' ');
  try {
    localStorage.setItem('last_look', look);
  } catch {
    // A full or forbidden storage costs one frame in the wrong colour, no more.
  }
}
