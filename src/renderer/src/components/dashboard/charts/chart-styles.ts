import type { ChartTheme } from '../../../lib/chart-theme';

/** The style settings that the charts share. */

export const tooltipDefaults = (theme: ChartTheme) => ({
  backgroundColor: theme.tooltipBg,
  borderColor: theme.tooltipBorder,
  textStyle: { color: theme.tooltipTextColor, fontSize: 12 },
  confine: true, // a tooltip that leaves the card would be cut at its edge
});

export const axisLabelStyle = (theme: ChartTheme, extra: object = {}) => ({
  color: theme.axisLabelColor,
  fontSize: 10,
  ...extra,
});

export const axisLineStyle = (theme: ChartTheme) => ({ lineStyle: { color: theme.axisLineColor } });

export const splitLineStyle = (theme: ChartTheme) => ({ lineStyle: { color: theme.splitLineColor } });

export const legendStyle = (theme: ChartTheme) => ({
  textStyle: { color: theme.subtextColor, fontSize: 10 },
  inactiveColor: theme.axisLineColor,
  itemWidth: 14,
  itemHeight: 9,
});

const NAME_WIDTH = 76;
const NAME_GAP = 14;
const ICON_WIDTH = 10;
const ICON_GAP = 5;
const PAGE_BUTTONS_WIDTH = 53;

/**
 * A legend for any number of names: one row, with buttons to page through it. All names get the same width, so that
 * a page can end between two of them; the library would cut through a name.
 */
export function pagedLegend(theme: ChartTheme, top: number) {
  const widthOf = (names: number) =>
    names * (ICON_WIDTH + ICON_GAP + NAME_WIDTH + NAME_GAP) + PAGE_BUTTONS_WIDTH;
  const { textStyle, ...style } = legendStyle(theme);
  const legend = {
    ...style,
    type: 'scroll',
    left: 'center',
    top,
    width: widthOf(2),
    itemWidth: ICON_WIDTH,
    itemGap: NAME_GAP,
    // Only a text with a background fills its width.
    textStyle: {
      ...textStyle,
      width: NAME_WIDTH,
      lineHeight: 14,
      overflow: 'truncate',
      backgroundColor: 'transparent',
    },
    tooltip: { show: true },
    pageIconSize: 9,
    pageIconColor: theme.subtextColor,
    pageIconInactiveColor: theme.axisLineColor,
    pageTextStyle: { color: theme.subtextColor, fontSize: 10 },
  };
  const media = [3, 4, 5, 6, 7, 8, 9, 10].map((names) => ({
    query: { minWidth: widthOf(names) },
    option: { legend: { width: widthOf(names) } },
  }));
  return { legend, media };
}

/** The name of a value axis. */
export const axisNameStyle = (theme: ChartTheme) => ({
  nameTextStyle: { color: theme.axisLabelColor, fontSize: 10 },
});

/** Cuts a text by its width in letters; a Chinese character takes two. */
export function cutText(text: string, width: number): string {
  let used = 0;
  let cut = '';
  for (const letter of text) {
    used += /[\u1100-\uFFEF]|[\u{10000}-\u{10FFFF}]/u.test(letter) ? 2 : 1;
    if (used > width) return `${cut.trimEnd()}…`;
    cut += letter;
  }
  return text;
}

export const verticalGradient = (top: string, bottom: string) => gradient(0, 1, top, bottom);
export const horizontalGradient = (left: string, right: string) => gradient(1, 0, left, right);
export const diagonalGradient = (topLeft: string, bottomRight: string) =>
  gradient(1, 1, topLeft, bottomRight);

const gradient = (x2: number, y2: number, from: string, to: string) => ({
  type: 'linear',
  x: 0,
  y: 0,
  x2,
  y2,
  colorStops: [
    {
      offset: 0,
      color: from,
    },
    {
      offset: 1,
      color: to,
    },
  ],
});

/** The colour of the card in the window, which separates slices and highlighted points. */
export const getCardColor = (): string =>
  getComputedStyle(document.documentElement).getPropertyValue('--color-card').trim();

/** The place of a chart with axes. Their labels and names lie inside it, however long they are. */
export const plotArea = (extra: object = {}) => ({
  left: 4,
  right: 4,
  top: 4,
  bottom: 4,
  outerBoundsMode: 'same',
  outerBoundsContain: 'all',
  ...extra,
});
