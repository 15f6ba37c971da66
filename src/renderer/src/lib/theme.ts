import type { ColorTheme, ResolvedTheme } from '../../../shared/types/settings';
import { prefersReducedMotion } from './prefers-reduced-motion';

import darkCode from '../styles/palettes/code-dark.css?url&no-inline';
import lightCode from '../styles/palettes/code-light.css?url&no-inline';

const TRANSITION_MS = 300;
const COLOR_THEMES = ['reredorid', 'cupertino', 'gruvbox', 'aurora', 'linear'];
const root = document.documentElement;
let transition: ReturnType<typeof setTimeout> | undefined;

/** Applies the theme and follows its changes. Render only after it resolves, or the window flashes in other colours. */
export async function initTheme(): Promise<void> {
  const bridge: Partial<Window['api']> | undefined = window.api; // a page opened in a plain browser has none
  if (!bridge?.getTheme) return;
  // The page must open even when the settings cannot be read: the current theme stays then.
  await bridge.getTheme().then(({ resolved }) => applyTheme(resolved), ignore);
  bridge.onThemeChanged?.(applyTheme);
  if (!bridge.getColorTheme) return;
  await bridge.getColorTheme().then(applyColorTheme, ignore);
  bridge.onColorThemeChanged?.(applyColorTheme);
}

const ignore = () => {};

export function applyTheme(resolved: ResolvedTheme): void {
  const apply = () => {
    root.classList.toggle('dark', resolved === 'dark');
    loadHighlightTheme(resolved);
    root.dataset.themeReady = '1';
    rememberLook();
  };
  if (!root.dataset.themeReady) return apply();
  root.classList.add('theme-transition');
  clearTimeout(transition);
  transition = setTimeout(() => root.classList.remove('theme-transition'), TRANSITION_MS);
  fadeTo(apply);
}

/**
 * Fades from the old background colour to the new look: one animation instead of one for every text and border. The
 * View Transitions API would swallow all clicks meanwhile.
 */
function fadeTo(change: () => void): void {
  if (document.hidden || prefersReducedMotion()) return change();
  const veil = document.createElement('div');
  veil.className = 'theme-veil';
  veil.style.background = getComputedStyle(root).backgroundColor;
  change();
  document.body.append(veil);
  veil.addEventListener('animationend', () => veil.remove());
}

export function applyColorTheme(colorTheme: ColorTheme | ''): void {
  root.classList.remove(...COLOR_THEMES.map((name) => `theme-${name}`));
  if (colorTheme && colorTheme !== 'reredorid') root.classList.add(`theme-${colorTheme}`);
  rememberLook();
}

/** Loads the syntax highlighting colours of the light or the dark mode. */
export function loadHighlightTheme(resolved: string): void {
  document.getElementById('hljs-theme')?.remove();
  const link = document.createElement('link');
  link.id = 'hljs-theme';
  link.rel = 'stylesheet';
  link.href = resolved === 'dark' ? darkCode : lightCode;
  document.head.append(link);
}

/** Stores the theme classes for first-look.js, which applies them before the first paint of the next window. */
function rememberLook(): void {
  const look = [...root.classList].filter((name) => name !== 'theme-transition').join(' ');
  try {
    localStorage.setItem('last_look', look);
  } catch {
    // Full or blocked storage costs one frame in the wrong colours, no more.
  }
}
