import { channelsOf, type ChartTheme } from '../../../../lib/chart-theme';

const HEX = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;
const NAMED: Record<string, string> = {
  black: '#000000',
  white: '#ffffff',
  gray: '#808080',
  grey: '#808080',
  silver: '#c0c0c0',
  lightgray: '#d3d3d3',
  lightgrey: '#d3d3d3',
  navy: '#000080',
  darkblue: '#00008b',
};

function readColor(color: unknown): number[] | undefined {
  if (typeof color !== 'string') return undefined;
  const hex = NAMED[color.toLowerCase()] ?? color;
  return HEX.test(hex) ? channelsOf(hex.length === 4 ? hex.replace(/[\da-f]/gi, '$&$&') : hex) : undefined;
}
const writeColor = (channels: number[]): string =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`;

/** Also slate and the palest tints, which stay in the background like gray. */
const isGray = (channels: number[]): boolean => Math.max(...channels) - Math.min(...channels) < 42;

// The eye tells shades of green apart best, and shades of blue worst.
const weigh = (channels: number[]): number =>
  Math.hypot(...[0.55, 0.77, 0.33].map((weight, at) => weight * channels[at]!));
const compare = (one: number[], other: number[]): number =>
  weigh(one.map((channel, at) => channel - other[at]!));
const lighten = (channels: number[], share: number): number[] =>
  channels.map((channel) => channel + (255 - channel) * share);

/** What weighs less, such as navy, is lost on every dark card. */
const LEAST_WEIGHT = 80;
const isLost = (channels: number[]): boolean => weigh(channels) < LEAST_WEIGHT;
/** Between two colors of a chart. */
const ENOUGH = 32;
const LIGHTER = [0, 0.3, 0.5, 0.7];

/**
 * Paints the data of a chart, which have these colors, in a dark window. Grays change places there: black, the strongest
 * on a white page, is the lightest, and pale gray stays in the background. Where black and white mean themselves, all
 * grays become lighter instead. Other colors stay, unless they are too dark; then they are lighter, in a shade that no
 * other data have.
 */
export function makeDarkPainter(
  colors: unknown[],
  theme: ChartTheme,
  hasBlackOrWhite: boolean,
): (color: unknown) => unknown {
  const taken = colors
    .map(readColor)
    .filter((channels) => channels !== undefined)
    .filter((channels) => !isGray(channels) && !isLost(channels));
  const findShade = (channels: number[]): string => {
    const shades = LIGHTER.map((share) => lighten(turn(channels, theme), share));
    const differenceOf = (shade: number[]) => Math.min(...taken.map((other) => compare(shade, other)));
    const shade = shades.find((one) => differenceOf(one) > ENOUGH) ?? shades[0]!;
    taken.push(shade);
    return writeColor(shade);
  };
  const found = new Map<string, string>();
  return (color) => {
    const channels = readColor(color);
    if (!channels) return color;
    if (isGray(channels)) return writeColor(hasBlackOrWhite ? lighten(channels, 0.4) : turn(channels, theme));
    if (!isLost(channels)) return color;
    const name = String(channels);
    if (!found.has(name)) found.set(name, findShade(channels));
    return found.get(name);
  };
}

const LEAST_LIGHT = 30;

/** Exchanges light and dark, as a dark window does: a pale green becomes a dark one, and white almost the card. */
function turn(channels: number[], { cardBg }: ChartTheme): number[] {
  const least = Math.min(...channels);
  const change = 255 - Math.max(...channels) - least;
  const ground = channelsOf(cardBg).map((channel) => (channel + LEAST_LIGHT) * (least / 255) ** 2);
  return channels.map((channel, at) => channel + change + ground[at]!);
}

/** The color of a line: only what would be lost on a dark card is another. */
export function turnDark(color: string, theme: ChartTheme): string {
  const channels = readColor(color);
  return channels && isLost(channels) ? writeColor(turn(channels, theme)) : color;
}

/** A step of a scale. The darkest become a little lighter still, for the dark numbers on them. */
export function turnStep(color: unknown, theme: ChartTheme): unknown {
  const channels = readColor(color);
  return channels ? writeColor(lighten(turn(channels, theme), 0.3 * (1 - weigh(channels) / 255))) : color;
}

type Step = [channels: number[], before: number[]];
const isNear = ([step, before]: Step): boolean => areNeighbors(step, before);
const isDarker = ([step, before]: Step): boolean => weigh(step) < weigh(before);
const stepsOf = (colors: number[][]): Step[] => colors.slice(1).map((color, at) => [color, colors[at]!]);

/**
 * What the colors of a scale are: shades that get darker from one to the next within one color or its neighbors, such as
 * pale to dark green, yellow to red, or white to red and blue; another gradual change; or colors that each mean something.
 */
export function kindOfScale(colors: unknown[]): 'shades' | 'gradual' | 'single' {
  const read = colors.map(readColor).filter((channels) => channels !== undefined);
  if (read.length < colors.length) return 'single';
  const palest = read.reduce((best, one, at) => (weigh(one) > weigh(read[best]!) ? at : best), 0);
  const isAround = palest < read.length - 1 && isGray(read[palest]!);
  const outwards = [...stepsOf(read.slice(0, palest + 1).toReversed()), ...stepsOf(read.slice(palest))];
  const isSmooth = outwards.every(isNear);
  if (isSmooth && (palest === 0 || isAround) && outwards.every(isDarker)) return 'shades';
  return isSmooth || stepsOf(read.toReversed()).every(isDarker) ? 'gradual' : 'single';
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

const PALE = 200;

/** A marked area lies behind the data, and in a dark window a light one would outshine them. */
export function dimGround(color: unknown): unknown {
  const channels = readColor(color);
  return channels && Math.max(...channels) > PALE ? `rgba(${channels.join(', ')}, 0.2)` : color;
}
