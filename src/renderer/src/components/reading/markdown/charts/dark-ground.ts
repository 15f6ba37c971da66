import { color as css } from 'echarts/core';

import type { ChartTheme } from '../../../../lib/chart-theme';

/** With these contrasts a color stands out from a dark card, and does not shine there like white. */
const LEAST_TO_CARD = 2.5;
const LEAST_TO_WHITE = 1.5;
const DARK = 0.2;

/**
 * Whether a chart lies on a dark ground, as in a dark window. There it lies on light paper when it has a scale of colors or
 * parts drawn by hand, or names a color that would be lost on the dark card or shine there. What a color means is never
 * guessed. One that its author has painted on a dark ground has it everywhere.
 */
export function hasDarkGround(option: object, window: ChartTheme): boolean {
  const { baseOption = option } = option as { baseOption?: object };
  const { backgroundColor, visualMap, graphic } = baseOption as Record<string, unknown>;
  if ((lightOf(backgroundColor) ?? 1) < DARK) return true;
  if (!window.isDark || visualMap || graphic) return false;
  const card = lightOf(window.cardBg)!;
  const isAtHome = (color: unknown) => {
    const light = lightOf(color);
    return (
      light === undefined || (contrast(light, card) > LEAST_TO_CARD && contrast(1, light) > LEAST_TO_WHITE)
    );
  };
  return findColors(option).every(isAtHome);
}

const contrast = (light: number, dark: number): number => (light + 0.05) / (dark + 0.05);

function findColors(part: unknown, isColor = false): unknown[] {
  if (typeof part !== 'object' || part === null) return isColor ? [part] : [];
  return Object.entries(part).flatMap(([name, value]: [string, unknown]) =>
    name.startsWith('shadow') ? [] : findColors(value, isColor || /color0?$/i.test(name)),
  );
}

/** How light a color is, from 0 to 1; undefined for what cannot be seen, and for what is none, such as "inherit". */
function lightOf(color: unknown): number | undefined {
  const [red = 0, green = 0, blue = 0, opacity = 0] =
    (typeof color === 'string' && (css.parse(color) as number[] | undefined)) || [];
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((channel) => (channel / 255) ** 2.2);
  return opacity > 0 ? 0.2126 * r + 0.7152 * g + 0.0722 * b : undefined;
}
