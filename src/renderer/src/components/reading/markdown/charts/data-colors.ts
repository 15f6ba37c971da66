import { channelsOf, type ChartTheme } from '../../../../lib/chart-theme';

const HEX = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;

const readColor = (color: unknown): number[] | undefined =>
  typeof color === 'string' && HEX.test(color)
    ? channelsOf(color.length === 4 ? color.replace(/[\da-f]/gi, '$&$&') : color)
    : undefined;
const writeColor = (channels: number[]): string => `rgb(${channels.map(Math.round).join(', ')})`;

const PALE = 200;
const isGray = (channels: number[]): boolean => Math.max(...channels) - Math.min(...channels) < 24;

// The eye tells shades of green apart best, and shades of blue worst.
const weigh = (channels: number[]): number =>
  Math.hypot(...[0.55, 0.77, 0.33].map((weight, at) => weight * channels[at]!));
const compare = (one: number[], other: number[]): number =>
  weigh(one.map((channel, at) => channel - other[at]!));
const LEAST_DIFFERENCE = 46;
/** Between two colors of a chart. */
const ENOUGH = 36;
const LIGHTER = [0.35, 0.5, 0.65, 0.8];

/**
 * Paints the data of a chart, which have these colors, in a dark window. What its author has made pale gray, to keep it in
 * the background, is dark gray there, unless it stands beside black and means white. What could not be told from the card
 * is lighter, in a shade that no other data have. All else stays.
 */
export function makeDarkPainter(colors: unknown[], theme: ChartTheme): (color: unknown) => unknown {
  const card = channelsOf(theme.cardBg);
  const taken = [card, ...colors.map(readColor).filter((channels) => channels !== undefined)];
  const isLost = (channels: number[]) => compare(channels, card) < LEAST_DIFFERENCE;
  const hasBlack = taken.some((channels) => channels !== card && isLost(channels) && isGray(channels));
  const lighten = (channels: number[]): string => {
    const shades = LIGHTER.map((share) => channels.map((channel) => channel + (255 - channel) * share));
    const differenceOf = (shade: number[]) => Math.min(...taken.map((other) => compare(shade, other)));
    const shade =
      shades.find((one) => differenceOf(one) > ENOUGH) ??
      shades.reduce((best, one) => (differenceOf(one) > differenceOf(best) ? one : best));
    taken.push(shade);
    return writeColor(shade);
  };
  const lightened = new Map<string, string>();
  return (color) => {
    const channels = readColor(color);
    if (!channels) return color;
    const least = Math.min(...channels);
    if (least > PALE && least < 255 && isGray(channels) && !hasBlack) return turnColor(color, theme);
    if (!isLost(channels)) return color;
    const name = String(channels);
    if (!lightened.has(name)) lightened.set(name, lighten(channels));
    return lightened.get(name);
  };
}

const LEAST_LIGHT = 30;

/** Exchanges light and dark, as a dark window does: a pale green becomes a dark one, and white almost the card. */
export function turnColor(color: unknown, { cardBg }: ChartTheme): unknown {
  const channels = readColor(color);
  if (!channels) return color;
  const least = Math.min(...channels);
  const change = 255 - Math.max(...channels) - least;
  const ground = channelsOf(cardBg).map((channel) => ((channel + LEAST_LIGHT) * least) / 255);
  return writeColor(channels.map((channel, at) => channel + change + ground[at]!));
}

/** Whether colors get darker from one to the next, within one color or its neighbors: pale to dark green, yellow to red. */
export function areShades(colors: unknown[]): boolean {
  const steps = colors.map(readColor);
  return steps.every((step, at) => {
    const before = steps[at - 1];
    return step && (at === 0 || (before && weigh(step) < weigh(before) && areNeighbors(step, before)));
  });
}

/** Less than a quarter of the color circle apart. */
function areNeighbors(one: number[], other: number[]): boolean {
  const tintOf = (channels: number[]) =>
    channels.map((channel) => 3 * channel - channels[0]! - channels[1]! - channels[2]!);
  const tint = tintOf(one);
  return (
    isGray(one) || isGray(other) || tintOf(other).reduce((sum, part, at) => sum + part * tint[at]!, 0) > 0
  );
}

/** A marked area lies behind the data, and in a dark window a light one would outshine them. */
export function dimGround(color: unknown): unknown {
  const channels = readColor(color);
  return channels && Math.max(...channels) > PALE ? `rgba(${channels.join(', ')}, 0.2)` : color;
}
