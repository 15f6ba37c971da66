import type { Language } from '../../../shared/types/settings';
import { type ChartTheme, mixColors } from './chart-theme';

/** For more than eight series or slices: the colors of the palette, then paler ones, and then stronger ones. */
const longPalette = ({ palette, cardBg, textColor }: ChartTheme): string[] => [
  ...palette,
  ...palette.map((color) => mixColors(color, cardBg)),
  ...palette.map((color) => mixColors(color, textColor)),
];

/** Days of a time axis with their months; alone, "5, 17, 2" could be any. */
const DAY = { en: '{MMM} {d}', zh: '{M}月{d}日' };
const RISING = '#2FA36B';
const FALLING = '#E5534B';

/** What all charts have in common unless their option says otherwise, as a theme of the chart library. */
export function makeChartStyle(theme: ChartTheme, language: Language) {
  const { isDark, cardBg, textColor, subtextColor, borderColor, axisLineColor, splitLineColor } = theme;
  const text = { color: textColor };
  const faint = { color: subtextColor };
  const outlined = { ...text, textBorderColor: cardBg, textBorderWidth: 3 };
  const plain = { textBorderColor: 'transparent' }; // the library outlines names for a white or a black page
  const axis = {
    axisLine: { lineStyle: { color: axisLineColor } },
    axisLabel: { ...faint, hideOverlap: true },
    nameTextStyle: faint,
    splitLine: { lineStyle: { color: splitLineColor } },
    splitArea: { areaStyle: { color: ['transparent', 'transparent'] } },
  };
  // What rises is green in the West and red in China.
  const [up, down] = language === 'zh' ? [FALLING, RISING] : [RISING, FALLING];
  return {
    darkMode: isDark,
    color: longPalette(theme),
    backgroundColor: 'transparent',
    textStyle: { fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-sans') },
    title: { textStyle: text, subtextStyle: faint },
    legend: {
      textStyle: faint,
      pageTextStyle: faint,
      pageIconColor: subtextColor,
      pageIconInactiveColor: borderColor,
      inactiveColor: axisLineColor,
    },
    // A saved picture is seen on other pages than the card.
    toolbox: {
      iconStyle: { borderColor: subtextColor },
      feature: { saveAsImage: { backgroundColor: cardBg } },
    },
    tooltip: { backgroundColor: cardBg, borderColor, textStyle: text, confine: true },
    visualMap: { textStyle: faint, calculable: true }, // without its handles a scale has no numbers
    timeline: { label: faint, lineStyle: { color: axisLineColor }, controlStyle: faint },
    calendar: {
      itemStyle: { color: 'transparent', borderColor },
      splitLine: { lineStyle: { color: subtextColor } },
      dayLabel: faint,
      monthLabel: faint,
      yearLabel: faint,
    },
    categoryAxis: axis,
    valueAxis: axis,
    logAxis: axis,
    timeAxis: {
      ...axis,
      axisLabel: { ...faint, hideOverlap: true, formatter: { day: DAY[language] } },
    },
    radar: {
      ...axis,
      axisName: faint,
      splitLine: { lineStyle: { color: borderColor } },
    },
    // A dot with its number above it: the pin of the library is too small for most numbers. It covers the same one of a bar.
    markPoint: {
      symbol: 'circle',
      symbolSize: 8,
      label: { position: 'top', distance: 3, padding: [2, 3, 5], backgroundColor: cardBg, ...plain },
    },
    // The text of a line across the chart stands on it, because there is no room beside it.
    markLine: { symbol: 'none', label: { position: 'insideEndTop', ...outlined } },
    line: { symbol: 'circle' },
    bar: { barMaxWidth: 80, labelLayout: { hideOverlap: true } },
    // Names in a column, because the library breaks short ones when it moves them along the pie.
    pie: {
      label: { ...plain, overflow: 'break', alignTo: 'labelLine' },
      labelLine: { length: 8, length2: 6 },
    },
    sankey: { color: theme.palette, lineStyle: { opacity: 0.35 } },
    tree: {
      lineStyle: { color: axisLineColor },
      label: { ...plain, position: 'top', width: 130, overflow: 'break' },
    },
    candlestick: { itemStyle: { color: up, borderColor: up, color0: down, borderColor0: down } },
    parallel: { lineStyle: { opacity: 0.8 } },
    boxplot: { itemStyle: { color: cardBg } },
    gauge: {
      title: text,
      detail: text,
      axisLabel: faint,
      axisLine: { lineStyle: { color: [[1, borderColor]] } },
    },
    sunburst: { itemStyle: { borderColor: cardBg } },
    funnel: { itemStyle: { borderColor: cardBg } },
    treemap: {
      itemStyle: { borderColor: cardBg, gapWidth: 1 },
      upperLabel: { show: true, height: 20, padding: 2, ...text },
      levels: [{ upperLabel: { show: false } }], // the whole has no name
    },
  };
}
export type ChartStyle = ReturnType<typeof makeChartStyle>;
