/*
 * Checks that the colours of the palette stylesheets contrast enough, by computing on their text
 * and without a browser. The stylesheets are parsed while the module loads, since the names of the
 * palettes also become the names of the test cases. A colour then goes from hex text to channels,
 * is blended over what lies behind it, and is turned into a luminance from which the contrast
 * ratio follows. Failures are gathered in a list, so that one run shows every weak pair of a
 * palette.
 */
import { expect, test } from 'vitest';

/**
 * With `eager` the result is a plain record of path to text instead of loader functions, so the
 * cases can be built without waiting.
 */
const files = import.meta.glob<string>('./palettes/*.css', { query: '?raw', import: 'default', eager: true });
const codeColours = (mode: string) => files[`./palettes/code-${mode}.css`] ?? '';

type Palette = Record<string, string>;

/** All ten palettes by name, e.g. "gruvbox dark". */
const palettes = new Map<string, Palette>();
for (const css of Object.values(files)) {
  // Expects one space before the brace and no nested braces, as the body ends at the first closing
  // one.
  for (const [, selector = '', body = ''] of css.matchAll(/:root([.\w-]*) \{([^}]*)\}/g)) {
    // A selector without a theme class counts as reredorid: `:root` becomes "reredorid light" and
    // `:root.theme-gruvbox.dark` becomes "gruvbox dark". A later block with the same name replaces
    // the earlier one whole; the two are not merged.
    const theme = /\.theme-(\w+)/.exec(selector)?.[1] ?? 'reredorid';
    const declarations = [...body.matchAll(/(--[\w-]+): ([^;]+);/g)].map(([, name, value]) => [name, value]);
    palettes.set(
      `${theme} ${selector.endsWith('.dark') ? 'dark' : 'light'}`,
      Object.fromEntries(declarations),
    );
  }
}

/** The colours of highlighted code in a look; a theme without colours of its own takes the first set. */
function codePalette(name: string): Palette {
  const [theme = '', mode = ''] = name.split(' ');
  const sets = codeColours(mode).split('}');
  // The space after the theme name stops a name from matching a longer one that starts with it.
  const own = sets.find((set) => set.includes(`.theme-${theme} `)) ?? sets[0] ?? '';
  return Object.fromEntries(
    [...own.matchAll(/(--code-\w+): ([^;]+);/g)].map(([, token, value]) => [token, value]),
  );
}

/**
 * Takes lowercase hex with two digits per channel: "#ff000080" gives 255, 0, 0, 128. A short form
 * such as "#abc" would give one pair only.
 */
const channels = (hex: string) => (hex.match(/[\da-f]{2}/g) ?? []).map((pair) => parseInt(pair, 16));

/** Alpha compositing: blends a translucent colour over an opaque one; `strength` fades it further. */
function over(top: string, below: number[], strength = 1): number[] {
  // Six digits carry no alpha and count as opaque. Black at strength 0.1 over 200, 200, 200 gives
  // 0 * 0.1 + 200 * 0.9 = 180 per channel.
  const [red = 0, green = 0, blue = 0, alpha = 255] = channels(top);
  const share = (alpha / 255) * strength;
  return [red, green, blue].map((value, i) => value * share + (below[i] ?? 0) * (1 - share));
}

/**
 * Relative luminance from 0 (black) to 1 (white). The sRGB curve has to be undone per channel
 * before the weights are applied; only the first three channels count.
 */
function luminance(colour: number[]): number {
  const [red = 0, green = 0, blue = 0] = colour.map((value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: number[], b: number[]): number {
  // Sorting makes the order of the arguments irrelevant, so the ratio runs from 1 for equal
  // colours to 1.05 / 0.05 = 21 for black and white.
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].toSorted((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

test.each([...palettes])('the backdrop of dialogs darkens the window in %s', (_name, palette) => {
  const page = over(palette['--color-background'] ?? '', [0, 0, 0]);
  const behind = over(palette['--color-overlay'] ?? '', page);
  expect(luminance(behind)).toBeLessThan(luminance(page));
});

const HUES = ['destructive', 'success', 'warning', 'info', 'indigo', 'purple', 'pink', 'cyan'];

/** Lists every text colour of a palette without enough contrast on some background. */
function unreadable(palette: Palette): string[] {
  const found: string[] = [];
  // The fallback has alpha 0: a missing text colour blends into its ground, reaches a contrast of
  // 1 and is reported.
  const value = (token: string) => palette[`--color-${token}`] ?? '#ff00ff00';
  const check = (text: string, groundName: string, ground: number[], least = 4.5) => {
    // The text is blended over its ground first, because a translucent text colour looks different
    // on each surface.
    const reached = contrast(over(value(text), ground), ground);
    if (reached < least) found.push(`${text} on ${groundName}: ${reached.toFixed(2)}, needs ${least}`);
  };

  const page = over(value('background'), [0, 0, 0]);
  // Where lights glow behind the page, they shine through the rail and the panels too.
  const lights = ['glow-1', 'glow-2', 'glow-3'].filter((token) => palette[`--color-${token}`]);
  // One ground per light at its full strength, besides the page without any.
  const pages = [page, ...lights.map((light) => over(value(light), page))];
  for (const below of pages) {
    for (const surface of ['background', 'rail', 'panel', 'card', 'popover', 'muted']) {
      // The background is already part of `below`; blending it again would cover the light.
      const ground = surface === 'background' ? below : over(value(surface), below);
      check('foreground', surface, ground, 7);
      check('ring', surface, ground, 3);
      for (const text of ['muted-foreground', 'faint', 'primary-text', ...HUES]) check(text, surface, ground);
    }
  }
  for (const surface of ['background', 'card', 'popover']) {
    const ground = over(value(surface), page);
    // Text and tint share a hue here, so a tint that gets stronger takes contrast away from its
    // own text.
    for (const hue of HUES) check(hue, `its tint on ${surface}`, over(value(hue), ground, 0.1));
    check('primary-text', `its tint on ${surface}`, over(value('primary-solid'), ground, 0.1));
  }
  // The tint of a chosen row, with its times, its second line and its badges.
  for (const below of pages) {
    for (const surface of ['background', 'rail']) {
      const chosen = over(
        value('primary-solid'),
        surface === 'rail' ? over(value(surface), below) : below,
        0.12,
      );
      for (const text of ['foreground', 'muted-foreground', 'faint', 'primary-text']) {
        check(text, `the chosen tint on ${surface}`, chosen);
      }
      for (const state of ['destructive', 'success', 'warning', 'info']) {
        // Three layers: the badge's tint lies on the chosen tint, which lies on the surface.
        check(state, `its badge on the chosen tint on ${surface}`, over(value(state), chosen, 0.1));
      }
    }
  }
  const on = (text: string, fill: string) => check(text, fill, over(value(fill), page));
  for (const fill of ['card', 'popover', 'secondary', 'accent', 'success', 'warning', 'info']) {
    on(`${fill}-foreground`, fill);
  }
  // These two stand outside the loop because their fill is the `-solid` token, not the one that
  // the text is named after.
  on('primary-foreground', 'primary-solid');
  on('destructive-foreground', 'destructive-solid');
  // A button under the pointer is a tenth darker.
  for (const kind of ['primary', 'destructive']) {
    const hovered = over('#000000', over(value(`${kind}-solid`), page), 0.1);
    check(`${kind}-foreground`, `the ${kind} button under the pointer`, hovered);
  }
  on('muted-foreground', 'accent');
  on('muted-foreground', 'secondary');
  on('foreground', 'selection');
  on('code', 'code-surface');
  on('code', 'muted');
  return found;
}

test('there are five palettes in light and dark, each with every token', () => {
  expect([...palettes.keys()].toSorted()).toEqual(
    ['aurora', 'cupertino', 'gruvbox', 'linear', 'reredorid'].flatMap((name) => [
      `${name} dark`,
      `${name} light`,
    ]),
  );
  const tokens = Object.keys(palettes.get('reredorid light') ?? {});
  // Guards the check below, which would find nothing missing if the parser had matched no tokens.
  expect(tokens.length).toBeGreaterThan(50);
  for (const [name, palette] of palettes) {
    const missing = tokens.filter((token) => token.startsWith('--') && !palette[token]);
    // The name stands on both sides so that a failure tells which palette lacks the tokens.
    expect({ name, missing }).toEqual({ name, missing: [] });
  }
});

test.each([...palettes.keys()])('%s: all text can be read', (name) => {
  expect(unreadable(palettes.get(name) ?? {})).toEqual([]);
});

test.each([...palettes.keys()])('%s: highlighted code can be read', (name) => {
  // Nothing is blended in this test, so an alpha in these colours would go unnoticed.
  const surface = channels(palettes.get(name)?.['--color-code-surface'] ?? '');
  const colours = Object.entries(codePalette(name)).map(([token, colour]) => ({
    token,
    contrast: contrast(channels(colour), surface),
  }));
  // Without the count, a stylesheet that yields no colours would pass the next check.
  expect(colours.length).toBe(7);
  expect(colours.filter((colour) => colour.contrast < 4.5)).toEqual([]);
});
