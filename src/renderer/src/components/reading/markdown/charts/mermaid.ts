import { messageOf } from '../../../../../../shared/values';
import { decode, keepTexts, quoteLabels } from './diagram-texts';

type Theme = 'dark' | 'neutral';

let mermaidThemeMode: Theme | null = null;

/** Mermaid has one global theme, so it is initialized again when the theme has changed. */
export async function ensureMermaidInitialized(theme: Theme): Promise<typeof import('mermaid').default> {
  const { default: mermaid } = await import('mermaid');
  if (mermaidThemeMode !== theme) {
    // A theme within a diagram was chosen for another page.
    const secure = ['theme', 'themeVariables', 'themeCSS'];
    mermaid.initialize({ startOnLoad: false, theme, securityLevel: 'strict', secure });
    mermaidThemeMode = theme;
  }
  return mermaid;
}

/** In pixels, as wide as most texts. */
const WIDTH = 640;
/** Letters can still be read in this size. */
const LEAST_SCALE = 0.7;
/** The height that a card has for its diagram. */
const CARD_HEIGHT = 388;

const CONFIG = {
  gantt: {
    useWidth: WIDTH,
    leftPadding: 90,
    fontSize: 13,
    sectionFontSize: 13,
    barHeight: 24,
    axisFormat: '%m-%d',
  },
  sequence: { wrap: true },
  journey: { width: 100, taskMargin: 10, leftMargin: 90, diagramMarginX: 10 },
  themeVariables: {
    sectionBkgColor: 'transparent',
    sectionBkgColor2: 'transparent',
    altSectionBkgColor: 'transparent',
    gridColor: '#88888866',
    critBkgColor: '#e5534b',
    critBorderColor: '#e5534b',
    // A line in the library's own pale color is hard to see.
    xyChart: { backgroundColor: 'transparent', plotColorPalette: '#7d87e8, #f08a3c, #35ab93, #d8649f' },
  },
};

/** The theme "neutral" draws gray on gray, and "default" all tasks in the gray of those that are done. */
const LIGHT_CONFIG = {
  ...CONFIG,
  theme: 'default' as const,
  themeVariables: { ...CONFIG.themeVariables, taskBkgColor: '#dfe2ff' },
};

/** The plan of a day gives times without dates. */
const DAY_PLAN = /^[ \t]*dateFormat[ \t]+HH/m;

/** No icon fonts are installed. */
const ICON = /\bfa[a-z]?:fa-[\w-]+ +(?=[\p{L}\p{N}])|::icon\([^()]*\)/gu;

/** Renders a diagram as SVG. One that is too large for its card becomes smaller, and then scrolls. */
export async function drawDiagram(id: string, code: string, isDark: boolean): Promise<string> {
  const mermaid = await ensureMermaidInitialized(isDark ? 'dark' : 'neutral');
  const look = isDark ? CONFIG : LIGHT_CONFIG;
  const config = DAY_PLAN.test(code) ? { ...look, gantt: { ...look.gantt, axisFormat: '%H:%M' } } : look;
  const shown = code.replace(ICON, '').replace(/^([ \t]*timeline)[ \t]*$/m, '$1 TD'); // a text has room below
  const kind = mermaid.detectType(shown);
  const draw = (text: string) => mermaid.render(id, text, { config });
  const kept = keepTexts(kind, shown);
  const { svg, width, height } = await draw(kept).catch((error) => {
    if (kind === 'flowchart-v2') return draw(quoteLabels(kept));
    throw new Error(decode(messageOf(error)));
  });
  const least = LEAST_SCALE * width;
  const highest = Math.max(CARD_HEIGHT, LEAST_SCALE * height);
  return svg.replace(/<svg[^>]*>/, (head) =>
    readable(head).replace(' style="', ` style="min-width: ${least}px; max-height: ${highest}px; `),
  );
}

/** For screen readers: an image would hide its words, and its kind has an English name. */
const readable = (head: string): string =>
  head.replace(' role="img"', ' role="group"').replace(/ aria-roledescription="[^"]*"/, '');

const COLOR = /^[ \t]*(?:(?:style|classDef|linkStyle)\s.*(?:fill|stroke|color):|rect\s|box\s)/m;

/** Whether a diagram names colors, which are meant for a light page. */
export const hasOwnColors = (code: string): boolean => COLOR.test(code);
