import { color as css } from 'echarts/core';

import { channelsOf, type ChartTheme } from '../../../../lib/chart-theme';

/** Red, green, blue and opacity. The library reads "rgb(0, 0, 0)", but not "rgb(0 0 0)". */
const parse = (color: unknown): number[] =>
  (typeof color === 'string' && css.parse(color.replace(/(?<=[\w%.])[\s,/]+(?=[\d.-])/g, ','))) || [];

/** Red, green and blue of any color that can be seen. */
function readColor(color: unknown): number[] | undefined {
  const [red, green, blue, opacity] = parse(color);
  return opacity ? [red!, green!, blue!] : undefined;
}

/** Writes a color with other channels and its own opacity. */
function change(color: unknown, changeChannels: (channels: number[]) => number[]): unknown {
  const channels = readColor(color);
  if (!channels) return color;
  const changed = changeChannels(channels);
  if (String(changed) === String(channels)) return color;
  const opacity = parse(color)[3]!;
  const digits = [...changed, 255 * opacity].map((part) => Math.round(part).toString(16).padStart(2, '0'));
  return `#${digits.slice(0, opacity < 1 ? 4 : 3).join('')}`;
}

/** Also slate, the darkest browns and the palest tints. */
const isGray = (channels: number[]): boolean => Math.max(...channels) - Math.min(...channels) < 42;

// The eye tells shades of green apart best, and shades of blue worst.
const weigh = (channels: number[]): number =>
  Math.hypot(...[0.55, 0.77, 0.33].map((weight, at) => weight * channels[at]!));
const lighten = (channels: number[], share: number): number[] =>
  channels.map((channel) => channel + (255 - channel) * share);

/** What weighs less, such as navy, is lost on every dark card. */
const isLost = (channels: number[]): boolean => weigh(channels) < 80;
const NEARLY_BLACK = 70;
/** How far colors stay from each other, if they were; black and white are 255 apart. */
const APART = 40;
/** Nobody could tell more from each other, and the window would stand still. */
const MOST_COLORS = 24;

/**
 * Paints the data of a chart, which have these colors, in a dark window. Gray speaks of the page and changes with it: lines
 * are drawn as with ink, and the palest gray among areas is a ground or a rest. But it may be the color of things: milk stays
 * lighter than coffee. Any other color becomes only as light as it has to be, to be seen and to differ from the rest.
 */
export function makeDarkPainter(
  colors: unknown[],
  theme: ChartTheme,
  drawn: 'lines' | 'areas' | 'things',
): (color: unknown) => unknown {
  const data = colors.map(readColor).filter((channels) => channels !== undefined);
  const hasCoffee = data.some((own) => isBrown(own) && weigh(own) < NEARLY_BLACK);
  const isOfPage = {
    lines: (own: number[]) => isGray(own) && !isBrown(own),
    areas: (own: number[]) => isRest(own) && !hasCoffee,
    things: () => false,
  }[drawn];
  const seen = Math.hypot(75, 1.5 * weigh(channelsOf(theme.cardBg))); // also as a thin line
  const shades = new Map<string, number[]>();
  const lift = (own: number[]): number[] => {
    const others = [...shades].slice(-MOST_COLORS).map(([other, shade]) => ({
      shade,
      apart: Math.min(distance(own, other.split(',').map(Number)), APART),
    }));
    let shade = own;
    const isClear = () =>
      weigh(shade) >= seen && others.every((other) => distance(shade, other.shade) >= other.apart);
    while (!isClear() && Math.min(...shade) < 255)
      shade = shade.map((channel) => Math.min(channel + 1 + channel / 128, 255));
    return shade;
  };
  for (const own of data.filter(isOfPage)) shades.set(String(own), turn(own, theme));
  for (const own of data.toSorted((one, other) => weigh(one) - weigh(other)))
    if (!shades.has(String(own))) shades.set(String(own), lift(own));
  const paintOther = (own: number[]) => (isGray(own) ? turn(own, theme) : lift(own)); // lines around and across
  return (color) => change(color, (own) => shades.get(String(own)) ?? paintOther(own));
}

const distance = (one: number[], other: number[]): number =>
  weigh(one.map((channel, at) => channel - other[at]!));

/** The darkest browns are grays, too. */
const isBrown = (channels: number[]): boolean => isGray(channels) && channels[0]! - channels[2]! > 15;

/** Such as the part of a ring that is still to do: neither silver nor white, nor a tint such as that of ice. */
const isRest = (channels: number[]): boolean => {
  const [least, most] = [Math.min(...channels), Math.max(...channels)];
  return least > 200 && least < 252 && most - least < 15;
};

const LEAST_LIGHT = 30;

/** Exchanges light and dark, as a dark window does: a pale green becomes a dark one, and white almost the card. */
function turn(channels: number[], { cardBg }: ChartTheme): number[] {
  const least = Math.min(...channels);
  const change = 255 - Math.max(...channels) - least;
  const ground = channelsOf(cardBg).map((channel) => (channel + LEAST_LIGHT) * (least / 255) ** 2);
  return channels.map((channel, at) => channel + change + ground[at]!);
}

/** The color of a line or a word in a diagram: only what would be lost on a dark card is another. */
export const turnDark = (color: string, theme: ChartTheme): string =>
  change(color, (channels) => (isLost(channels) ? turn(channels, theme) : channels)) as string;

/** A step of a scale. The darkest become a little lighter still, for the dark numbers on them. */
export const turnStep = (color: unknown, theme: ChartTheme): unknown =>
  change(color, (channels) => lighten(turn(channels, theme), 0.3 * (1 - weigh(channels) / 255)));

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
const DIM = 0.2;

/** A marked area lies behind the data, and in a dark window a light one would outshine them. */
export function dimGround(color: unknown): unknown {
  const [red = 0, green = 0, blue = 0, opacity = 0] = parse(color);
  const isShining = Math.max(red, green, blue) > PALE && opacity > DIM;
  return isShining ? `rgba(${red}, ${green}, ${blue}, ${DIM})` : color;
}
