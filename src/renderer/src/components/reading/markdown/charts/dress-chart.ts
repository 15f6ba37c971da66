import type { Language } from '../../../../../../shared/types/settings';
import type { ChartTheme } from '../../../../lib/chart-theme';
import { writeForReader } from './for-reader';
import { paintForWindow } from './paint-for-window';

/** A chart in the language and the colors of the window. */
export const dressChart = (option: object, language: Language, theme: ChartTheme): object =>
  paintForWindow(writeForReader(option, language), theme);
