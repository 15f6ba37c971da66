import { expect, test } from 'vitest';

const files = import.meta.glob<string>('./palettes/*.css', { query: '?raw', import: 'default', eager: true });
const codeColours = (mode: string) => files[`./palettes/code-${mode}.css`] ?? '';

type Palette = Record<string, string>;

/** All ten palettes by name, e.g. "gruvbox dark". */
const palettes = new Map<string, Palette>();
for (const css of Object.values(files)) {
  for (const [, selector = '', body = ''] of css.matchAll(/:root([.\w-]*) \{([^}]*)\}/g)) {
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
  const own = sets.find((set) => set.includes(`.theme-${theme} `)) ?? sets[0] ?? '';
  return Object.fromEntries(
    [...own.matchAll(/(--code-\w+): ([^;]+);/g)].map(([, token, value]) => [token, value]),
  );
}

const channels = (hex: string) => (hex.match(/[\da-f]{2}/g) ?? []).map((pair) => parseInt(pair, 16));

/** Lays a colour that may carry an alpha over an opaque one; `strength` fades it further. */
function over(top: string, below: number[], strength = 1): number[] {
  const [red = 0, green = 0, blue = 0, alpha = 255] = channels(top);
  const share = (alpha / 255) * strength;
  return [red, green, blue].map((value, i) => value * share + (below[i] ?? 0) * (1 - share));
}

function luminance(colour: number[]): number {
  const [red = 0, green = 0, blue = 0] = colour.map((value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: number[], b: number[]): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].toSorted((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

/** Every pair of colours that the window draws as text on ground, with what it must reach. */
function faintPairs(palette: Palette): string[] {
  const value = (token: string) => palette[`--color-${token}`] ?? '#ff00ff00';
  const page = over(value('background'), [0, 0, 0]);
  const glows = [1, 2, 3]
    .filter((n) => palette[`--color-glow-${n}`])
    .map((n) => over(value(`glow-${n}`), page));
  const grounds: [name: string, colour: number[]][] = [
    ['background', page],
    ...glows.map((glow, i): [string, number[]] => [`background under glow ${i + 1}`, glow]),
    ...['rail', 'panel'].flatMap((token) =>
      [page, ...glows].map((below): [string, number[]] => [token, over(value(token), below)]),
    ),
    ...['card', 'popover', 'muted'].map((token): [string, number[]] => [token, over(value(token), page)]),
  ];
  const states = ['destructive', 'success', 'warning', 'info'];
  const pairs: [text: string, ground: string, groundColour: number[], least: number][] = [
    ...grounds.flatMap(([ground, colour]): [string, string, number[], number][] => [
      ['foreground', ground, colour, 7],
      ...['muted-foreground', 'faint', 'primary-text', ...states].map(
        (text): [string, string, number[], number] => [text, ground, colour, 4.5],
      ),
      ['ring', ground, colour, 3],
    ]),
    ...['card', 'popover', 'secondary', 'accent', ...states].map(
      (token): [string, string, number[], number] => [
        `${token}-foreground`,
        token,
        over(value(token), page),
        4.5,
      ],
    ),
    ['muted-foreground', 'accent', over(value('accent'), page), 4.5],
    ['muted-foreground', 'secondary', over(value('secondary'), page), 4.5],
    ['primary-foreground', 'primary-solid', over(value('primary-solid'), page), 4.5],
    ['foreground', 'selection', over(value('selection'), page), 4.5],
    ['code', 'code-surface', over(value('code-surface'), page), 4.5],
    ['code', 'muted', over(value('muted'), page), 4.5],
    ...['background', 'card', 'popover'].flatMap((ground) => {
      const below = over(value(ground), page);
      return [
        ...states.map((state): [string, string, number[], number] => [
          state,
          `its tint on ${ground}`,
          over(value(state), below, 0.1),
          4.5,
        ]),
        ['primary-text', `its tint on ${ground}`, over(value('primary-solid'), below, 0.1), 4.5] as const,
      ] as [string, string, number[], number][];
    }),
  ];
  return pairs
    .map(([text, ground, colour, least]) => ({
      text,
      ground,
      least,
      is: contrast(over(value(text), colour), colour),
    }))
    .filter(({ is, least }) => is < least)
    .map(({ text, ground, least, is }) => `${text} on ${ground}: ${is.toFixed(2)}, needs ${least}`);
}

test('there are five palettes in light and dark, each with every token', () => {
  expect([...palettes.keys()].toSorted()).toEqual(
    ['aurora', 'cupertino', 'gruvbox', 'linear', 'reredorid'].flatMap((name) => [
      `${name} dark`,
      `${name} light`,
    ]),
  );
  const tokens = Object.keys(palettes.get('reredorid light') ?? {});
  expect(tokens.length).toBeGreaterThan(50);
  for (const [name, palette] of palettes) {
    const missing = tokens.filter((token) => token.startsWith('--') && !palette[token]);
    expect({ name, missing }).toEqual({ name, missing: [] });
  }
});

test.each([...palettes.keys()])('%s: all text can be read', (name) => {
  expect(faintPairs(palettes.get(name) ?? {})).toEqual([]);
});

test.each([...palettes.keys()])('%s: highlighted code can be read', (name) => {
  const surface = channels(palettes.get(name)?.['--color-code-surface'] ?? '');
  const colours = Object.entries(codePalette(name)).map(([token, colour]) => ({
    token,
    contrast: contrast(channels(colour), surface),
  }));
  expect(colours.length).toBe(7);
  expect(colours.filter((colour) => colour.contrast < 4.5)).toEqual([]);
});
