/*
 * Checks the zoom steps and the frame colours as tables of input and result. The colours are read
 * through the real settings store, which is reset before each test.
 */
import { beforeEach, expect, test } from 'vitest';

import { DEFAULT_SETTINGS } from '../../shared/default-settings';
import { store } from '../settings/config-store';
import { nextZoom } from './create-window';
import { getOverlayColors, resolveIsDark } from './title-bar';

beforeEach(() => store.set('settings', DEFAULT_SETTINGS));

// Zoom stays between 0.5 and 3, so 2.95 goes to 3 and not 3.05.
test.each([
  [1, '=', 1.1],
  [1.1, '+', 1.2],
  [2.95, '=', 3],
  [3, '+', 3],
  [0.55, '-', 0.5],
  [0.5, '-', 0.5],
  [1.7, '0', 1],
])('at a zoom of %d the key "%s" gives %d', (zoom, key, next) => expect(nextZoom(zoom, key)).toBe(next));

// Names that no theme has fall back to light reredorid.
test.each([
  [{}, { color: '#FFFFFF', symbolColor: '#1A1A2E' }],
  [
    { theme: 'dark', colorTheme: 'aurora' },
    { color: '#0A1628', symbolColor: '#E4F0FB' },
  ],
  [
    { theme: 'neon', colorTheme: 'neon' },
    { color: '#FAFAF8', symbolColor: '#1A1A2E' },
  ],
])('with %j stored the frame is %j', (settings, colors) => {
  store.set('settings', { ...DEFAULT_SETTINGS, ...settings });
  expect(getOverlayColors(resolveIsDark())).toEqual(colors);
});
