import type { ColorTheme } from '../../../shared/types/settings';
import { buildTheme, type ChartTheme } from '../lib/chart-theme';
import { usePageLook } from '../lib/page-look';

const MARKED_THEMES = ['cupertino', 'gruvbox', 'aurora', 'linear'] as const;

export const isDarkMode = (): boolean => document.documentElement.classList.contains('dark');

export const detectColorTheme = (): ColorTheme =>
  MARKED_THEMES.find((name) => document.documentElement.classList.contains(`theme-${name}`)) ?? 'reredorid';

/** The colours for charts, which change with the look of the window. */
export function useChartTheme(): ChartTheme {
  usePageLook(); // renders again when the look changes
  return buildTheme(isDarkMode(), detectColorTheme());
}
