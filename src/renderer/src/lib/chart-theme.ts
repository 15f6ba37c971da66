/*
 * Holds the finished colors of the charts for five color themes, each in a light and a dark look.
 * A look is written down as plain hex colors, and `light` or `dark` sends it through `completed`,
 * which adds the flag and the colors that follow from others. The table is filled while the module
 * loads, so the helpers that are constants must stand above it. After that `buildTheme` only looks
 * up an entry and hands out the same shared object, which callers must not change.
 */
import type { ColorTheme } from '../../../shared/types/settings';

/** The colours of all charts. They are painted on a canvas, and tuned for lines and areas apart from the palettes in CSS. */
export interface ChartTheme extends ThemeColors {
  /**
   * Goes to the chart library as `darkMode`. It comes from `light` or `dark`, not from the colors.
   */
  isDark: boolean;
  axisLabelColor: string;
  /**
   * Derived in `completed`: the card's own color in dark themes, `mutedBg` in light ones.
   */
  heatmapEmpty: string;
  /** The ends of the fill under a line. */
  gradientStartRgba: string;
  /**
   * The same red, green and blue as the start, at an opacity of 0.05 instead of 0.35:
   * `gradientEnd` plays no part in it.
   */
  gradientEndRgba: string;
  /**
   * The three tooltip colors repeat `cardBg`, `borderColor` and `textColor`, so a change to one of
   * those moves the tooltip along.
   */
  tooltipBg: string;
  tooltipBorder: string;
  tooltipTextColor: string;
}

/**
 * The part of a theme that is written by hand. Colors that get split into channels, which are
 * `gradientStart`, the palette, `cardBg` and `textColor`, must have the form "#RRGGBB": a short
 * "#FFF" or a color name would end up as NaN without an error.
 */
interface ThemeColors {
  bg: string;
  /**
   * Also what the paler series colors are mixed with, the outline of some chart texts and the
   * background of a saved picture.
   */
  cardBg: string;
  textColor: string;
  subtextColor: string;
  borderColor: string;
  axisLineColor: string;
  splitLineColor: string;
  /** Eight colours for series, taken in this order. */
  palette: string[];
  primaryColor: string;
  accentColor: string;
  mutedBg: string;
  heatmapLow: string;
  heatmapMid: string;
  heatmapHigh: string;
  /** The ends of a bar's gradient. */
  gradientStart: string;
  gradientEnd: string;
}

/**
 * The key in the table and the function must agree. The types can't tell the looks apart: `dark`
 * under the key `light` would compile, but give the wrong flag and the wrong `heatmapEmpty`.
 */
const light = (colors: ThemeColors): ChartTheme => completed(colors, false);
const dark = (colors: ThemeColors): ChartTheme => completed(colors, true);

/** Red, green and blue of a color such as "#FFCC00". */
const channelsOf = (color: string): number[] => [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));

/** The color halfway between two others. */
export function mixColors(one: string, other: string): string {
  // Both colors must be hex. The result is an `rgb()` text, which `channelsOf` can't read, so a
  // mixed color can't be mixed again.
  const others = channelsOf(other);
  // "#3B82F6" with "#FFFFFF": 59, 130, 246 and three times 255 give 157, 192.5 and 250.5, which
  // become "rgb(157, 193, 251)". The index is in range because both lists have three parts.
  const mixed = channelsOf(one).map((part, at) => Math.round((part + others[at]!) / 2));
  return `rgb(${mixed.join(', ')})`;
}

/**
 * Derives the remaining colors, so that the table need not repeat them. The argument stays
 * unchanged, but the result shares its palette array.
 */
function completed(colors: ThemeColors, isDark: boolean): ChartTheme {
  // "#6366f1" becomes 99, 102 and 241, the decimal numbers that `rgba()` takes beside an opacity.
  const [red, green, blue] = channelsOf(colors.gradientStart);
  return {
    ...colors,
    isDark,
    axisLabelColor: colors.subtextColor,
    heatmapEmpty: isDark ? colors.cardBg : colors.mutedBg,
    gradientStartRgba: `rgba(${red},${green},${blue},0.35)`,
    gradientEndRgba: `rgba(${red},${green},${blue},0.05)`,
    tooltipBg: colors.cardBg,
    tooltipBorder: colors.borderColor,
    tooltipTextColor: colors.textColor,
  };
}

/**
 * Splits at single spaces: a double one would add an empty color. The order counts, since series
 * take the colors as they come.
 */
const colorsOf = (list: string): string[] => list.split(' ');

/** Built once: a chart redraws whenever it gets another record. */
const THEMES: Record<ColorTheme, Record<'light' | 'dark', ChartTheme>> = {
  reredorid: {
    light: light({
      bg: '#F8FAFC',
      cardBg: '#FFFFFF',
      textColor: '#0F172A',
      subtextColor: '#64748B',
      borderColor: '#E2E8F0',
      axisLineColor: '#CBD5E1',
      splitLineColor: '#F1F5F9',
      palette: colorsOf('#3B82F6 #8B5CF6 #10B981 #F59E0B #EF4444 #F97316 #14B8A6 #D946EF'),
      primaryColor: '#3B82F6',
      accentColor: '#8B5CF6',
      mutedBg: '#F1F5F9',
      heatmapLow: '#BBF7D0',
      heatmapMid: '#4ADE80',
      heatmapHigh: '#16A34A',
      gradientStart: '#6366f1',
      gradientEnd: '#a5b4fc',
    }),
    dark: dark({
      bg: '#0F172A',
      cardBg: '#1E293B',
      textColor: '#F1F5F9',
      subtextColor: '#94A3B8',
      borderColor: '#334155',
      axisLineColor: '#475569',
      splitLineColor: '#1E293B',
      palette: colorsOf('#60A5FA #A78BFA #34D399 #FBBF24 #F87171 #FB923C #2DD4BF #E879F9'),
      primaryColor: '#60A5FA',
      accentColor: '#A78BFA',
      mutedBg: '#334155',
      heatmapLow: '#064E3B',
      heatmapMid: '#059669',
      heatmapHigh: '#34D399',
      gradientStart: '#60A5FA',
      gradientEnd: '#3B82F6',
    }),
  },
  cupertino: {
    light: light({
      bg: '#F5F5F7',
      cardBg: '#FFFFFF',
      textColor: '#1D1D1F',
      subtextColor: '#68686E',
      borderColor: '#DFDFE4',
      axisLineColor: '#CBCBD1',
      splitLineColor: '#EDEDF0',
      palette: colorsOf('#007AFF #5856D6 #34C759 #FF9500 #FF3B30 #AF52DE #30B0C7 #FF2D55'),
      primaryColor: '#007AFF',
      accentColor: '#5856D6',
      mutedBg: '#EDEDF0',
      heatmapLow: '#C7E8C8',
      heatmapMid: '#34C759',
      heatmapHigh: '#248A3D',
      gradientStart: '#007AFF',
      gradientEnd: '#8CC4FF',
    }),
    dark: dark({
      bg: '#1C1C1E',
      cardBg: '#2C2C2E',
      textColor: '#F5F5F7',
      subtextColor: '#A9A9AE',
      borderColor: '#48484A',
      axisLineColor: '#545456',
      splitLineColor: '#3A3A3C',
      palette: colorsOf('#0A84FF #7D7AFF #30D158 #FF9F0A #FF453A #BF5AF2 #40C8E0 #FF375F'),
      primaryColor: '#0A84FF',
      accentColor: '#5E5CE6',
      mutedBg: '#363639',
      heatmapLow: '#1B4D29',
      heatmapMid: '#248A3D',
      heatmapHigh: '#30D158',
      gradientStart: '#0A84FF',
      gradientEnd: '#0A56A8',
    }),
  },
  gruvbox: {
    light: light({
      bg: '#FBF1C7',
      cardBg: '#F9F5D7',
      textColor: '#3C3836',
      subtextColor: '#6A5F55',
      borderColor: '#E3D4A5',
      axisLineColor: '#D0BF94',
      splitLineColor: '#EDE2B8',
      palette: colorsOf('#CC241D #FABD2F #98971A #458588 #D65D0E #B16286 #689D6A #7C6F64'),
      primaryColor: '#CC241D',
      accentColor: '#FABD2F',
      mutedBg: '#F2E5BC',
      heatmapLow: '#D5C4A1',
      heatmapMid: '#FABD2F',
      heatmapHigh: '#D65D0E',
      gradientStart: '#CC241D',
      gradientEnd: '#E89B7C',
    }),
    dark: dark({
      bg: '#282828',
      cardBg: '#3C3836',
      textColor: '#EBDBB2',
      subtextColor: '#BDB097',
      borderColor: '#57504B',
      axisLineColor: '#665C54',
      splitLineColor: '#4A4440',
      palette: colorsOf('#FB4934 #FABD2F #B8BB26 #83A598 #FE8019 #D3869B #8EC07C #A89984'),
      primaryColor: '#FABD2F',
      accentColor: '#FE8019',
      mutedBg: '#45403D',
      heatmapLow: '#504945',
      heatmapMid: '#D65D0E',
      heatmapHigh: '#FE8019',
      gradientStart: '#FABD2F',
      gradientEnd: '#B57614',
    }),
  },
  aurora: {
    light: light({
      bg: '#F0FAFB',
      cardBg: '#FFFFFF',
      textColor: '#0F2B3C',
      subtextColor: '#4D6775',
      borderColor: '#CFE4E8',
      axisLineColor: '#B3D0D6',
      splitLineColor: '#E2F1F3',
      palette: colorsOf('#0EA5AD #8B5CF6 #10B981 #F59E0B #F43F5E #3B82F6 #84CC16 #D946EF'),
      primaryColor: '#0EA5AD',
      accentColor: '#8B5CF6',
      mutedBg: '#E2F1F3',
      heatmapLow: '#A7F3D0',
      heatmapMid: '#2DD4BF',
      heatmapHigh: '#0D9488',
      gradientStart: '#0EA5AD',
      gradientEnd: '#8FDCE0',
    }),
    dark: dark({
      bg: '#0A1628',
      cardBg: '#111F36',
      textColor: '#E4F0FB',
      subtextColor: '#94AAC1',
      borderColor: '#21344F',
      axisLineColor: '#31496B',
      splitLineColor: '#1A2D4B',
      palette: colorsOf('#22D3EE #A78BFA #34D399 #FBBF24 #FB7185 #60A5FA #A3E635 #E879F9'),
      primaryColor: '#22D3EE',
      accentColor: '#A78BFA',
      mutedBg: '#14233C',
      heatmapLow: '#042F2E',
      heatmapMid: '#14B8A6',
      heatmapHigh: '#2DD4BF',
      gradientStart: '#22D3EE',
      gradientEnd: '#0E7490',
    }),
  },
  linear: {
    light: light({
      bg: '#FFFFFF',
      cardBg: '#F5F6F6',
      textColor: '#1A1A2E',
      subtextColor: '#62636F',
      borderColor: '#DFE0E4',
      axisLineColor: '#D3D4DA',
      splitLineColor: '#E6E7EA',
      palette: colorsOf('#5E6AD2 #26B5CE #4CB782 #F2B33D #EB5757 #F2994A #9B6DD6 #95A2B3'),
      primaryColor: '#5E6AD2',
      accentColor: '#828FFF',
      mutedBg: '#EAEBED',
      heatmapLow: '#BBF7D0',
      heatmapMid: '#4ADE80',
      heatmapHigh: '#16A34A',
      gradientStart: '#5E6AD2',
      gradientEnd: '#B4BAF0',
    }),
    dark: dark({
      bg: '#010102',
      cardBg: '#0F1011',
      textColor: '#F7F8F8',
      subtextColor: '#8A8D95',
      borderColor: '#2A2C31',
      axisLineColor: '#33363C',
      splitLineColor: '#1C1D21',
      palette: colorsOf('#828FFF #26B5CE #4CB782 #F2C94C #EB5757 #F2994A #B58CF0 #95A2B3'),
      primaryColor: '#828FFF',
      accentColor: '#5E6AD2',
      mutedBg: '#151618',
      heatmapLow: '#052E16',
      heatmapMid: '#22C55E',
      heatmapHigh: '#4ADE80',
      gradientStart: '#828FFF',
      gradientEnd: '#4650A8',
    }),
  },
};

/** The same record for the same look. */
export const buildTheme = (isDark: boolean, colorTheme: ColorTheme): ChartTheme =>
  THEMES[colorTheme][isDark ? 'dark' : 'light'];
