/*
 * Checks on which ground a chart lies, with several themes in their dark and light forms. Each
 * case names the ground expected in a dark window.
 */
import { expect, test } from 'vitest';

import { buildTheme } from '../../../../lib/chart-theme';
import { hasDarkGround } from './dark-ground';

const colored = (...colors: string[]) => ({ series: colors.map((color) => ({ itemStyle: { color } })) });

// Shadow colors do not count, nor do colors that cannot be seen. The pale rest fails for being too
// near to white: its contrast is about 1.2, and more than 1.5 is needed.
test.each([
  ['without colors', { series: [{ data: [1], itemStyle: { shadowColor: '#000' } }] }, 'window'],
  ['with the colors of the window', colored('inherit', 'transparent', 'rgba(0, 0, 0, 0)'), 'window'],
  ['with green for income and red for expenses', colored('#22c55e', '#ef4444'), 'window'],
  ['with a black party', colored('#E3000F', 'black'), 'paper'],
  ['with a pale rest', colored('#3b82f6', '#e5e7eb'), 'paper'],
  ['with a gradient', { color: [{ colorStops: [{ offset: 0, color: '#fff' }] }] }, 'paper'],
  ['with a scale', { visualMap: {}, series: [{}] }, 'paper'],
  ['with a scale and a timeline', { baseOption: { visualMap: {} } }, 'paper'],
  ['with a white page', { backgroundColor: '#fff' }, 'paper'],
  ['with a dark page', { backgroundColor: '#1e1e2e', ...colored('#fff') }, 'dark'],
])('in a dark window a chart %s lies on its ground', (_, option, ground) => {
  for (const name of ['reredorid', 'cupertino', 'gruvbox', 'aurora', 'linear'] as const) {
    // Both 'window' and 'dark' mean a dark ground here; in the light window below, just 'dark'
    // does.
    expect(hasDarkGround(option, buildTheme(true, name))).toBe(ground !== 'paper');
    expect(hasDarkGround(option, buildTheme(false, name))).toBe(ground === 'dark');
  }
});
