/*
 * Checks the classes that the theme functions leave on the root element, first called directly and
 * then through a fake `window.api`. That element and the `themeReady` mark on it outlast a test,
 * so they are reset after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { applyColorTheme, applyTheme, initTheme } from './theme';

const root = document.documentElement;
const look = () => [...root.classList].toSorted().join(' ');
const codePalettes = () => document.head.querySelectorAll('#hljs-theme').length;
const setBridge = (members: object) => Object.assign(window, { api: members });

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  setBridge({});
  root.className = '';
  // Without this mark the next `applyTheme` counts as the first look and adds no transition class.
  delete root.dataset.themeReady;
});

test('the first look is there at once, later ones fade in', () => {
  applyTheme('dark');
  expect(look()).toBe('dark');
  applyTheme('dark');
  expect(look()).toBe('dark theme-transition');
  // The palette link is replaced at each change, not added to.
  expect(codePalettes()).toBe(1);
  vi.advanceTimersByTime(200);
  applyTheme('light');
  // Now at 400 ms: the first fade would have ended at 300, the second, begun at 200, lasts until
  // 500.
  vi.advanceTimersByTime(200); // the second fade is not cut short by the end of the first
  expect(look()).toBe('theme-transition');
  vi.advanceTimersByTime(100);
  expect(look()).toBe('');
});

test.each([
  ['gruvbox', 'theme-gruvbox'],
  ['aurora', 'theme-aurora'],
  ['reredorid', ''],
  ['', ''],
] as const)('the colour theme %j sets the class %j alone', (name, classes) => {
  // Sets a class first, to show that the next theme removes it, even one that has no class of its
  // own.
  applyColorTheme('cupertino');
  applyColorTheme(name);
  expect(look()).toBe(classes);
});

test('the page asks for its look, then follows every change', async () => {
  const listeners: Record<string, (value: string) => void> = {};
  setBridge({
    getTheme: async () => ({ theme: 'system', resolved: 'dark' }),
    onThemeChanged: (listener: (value: string) => void) => (listeners.theme = listener),
    getColorTheme: async () => 'linear',
    onColorThemeChanged: (listener: (value: string) => void) => (listeners.colorTheme = listener),
  });
  await initTheme();
  expect(look()).toBe('dark theme-linear');
  listeners.theme?.('light');
  listeners.colorTheme?.('aurora');
  vi.advanceTimersByTime(300);
  expect(look()).toBe('theme-aurora');
});

test('a page without a bridge, or whose questions fail, opens all the same', async () => {
  // `window.api` is undefined or an empty object here; both lack `getTheme`, so nothing happens.
  await initTheme();
  const onThemeChanged = vi.fn();
  setBridge({ getTheme: () => Promise.reject(new Error('No settings')), onThemeChanged });
  await initTheme();
  expect(look()).toBe('');
  // The page still follows later changes after a failed question.
  expect(onThemeChanged).toHaveBeenCalledOnce();
});
