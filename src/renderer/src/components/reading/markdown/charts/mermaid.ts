import { channelsOf, type ChartTheme } from '../../../../lib/chart-theme';
import { keepWords, quoteLabels } from './diagram-words';
import { estimateTextWidth } from './text-width';

type Theme = 'dark' | 'neutral';

let mermaidThemeMode: Theme | null = null;

/** Mermaid has one global theme, so it is initialized again when the theme has changed. */
export async function ensureMermaidInitialized(theme: Theme): Promise<typeof import('mermaid').default> {
  const { default: mermaid } = await import('mermaid');
  if (mermaidThemeMode !== theme) {
    mermaid.initialize({ startOnLoad: false, theme, securityLevel: 'strict' });
    mermaidThemeMode = theme;
  }
  return mermaid;
}

/** Renders a diagram as SVG for a place of this width. One with a syntax error gets a second try with quoted labels. */
export async function drawDiagram(
  id: string,
  code: string,
  theme: ChartTheme,
  width: number,
): Promise<string> {
  const mermaid = await ensureMermaidInitialized(theme.isDark ? 'dark' : 'neutral');
  const config = {
    gantt: ganttLook(code, width),
    ...(theme.isDark ? {} : { themeVariables: lightColors(theme) }),
  };
  const draw = (text: string) => mermaid.render(id, text, { config });
  const kept = keepWords(code);
  const { svg } = await draw(kept).catch((error) => {
    const quoted = quoteLabels(kept);
    const fail = () => Promise.reject(error);
    return quoted === kept ? fail() : draw(quoted).catch(fail);
  });
  return svg;
}

const GANTT_FONT_SIZE = 13;
const LEAST_GANTT_WIDTH = 480;
const ROOM_FOR_YEARS = 600;

/** The library draws a Gantt chart 1200 pixels wide, with tiny letters after it has been scaled down. */
function ganttLook(code: string, width: number): object {
  const sections = [...code.matchAll(/^\s*section\s+(.+)$/gm)].map(([, name = '']) => name);
  const widest = Math.max(40, ...sections.map((name) => estimateTextWidth(name, GANTT_FONT_SIZE)));
  return {
    useWidth: Math.max(width, LEAST_GANTT_WIDTH),
    ...(width < ROOM_FOR_YEARS && { axisFormat: '%m-%d' }),
    fontSize: GANTT_FONT_SIZE,
    sectionFontSize: GANTT_FONT_SIZE,
    barHeight: 24,
    leftPadding: Math.min(widest + 20, 200),
  };
}

const SCALE_SLOTS = 12;
const TINT = 0.35;

/** Pale colors for mind maps, timelines and pies, which the light theme of the library draws grey on grey. */
function lightColors({ palette, cardBg, textColor }: ChartTheme): object {
  const card = channelsOf(cardBg);
  const tints = palette.map((color) => {
    const mixed = channelsOf(color).map((part, at) => Math.round(part * TINT + card[at]! * (1 - TINT)));
    return `rgb(${mixed.join(', ')})`;
  });
  const slots = Array.from({ length: SCALE_SLOTS }, (_, slot) => tints[slot % tints.length]!);
  return {
    cScale: slots,
    cScaleLabel: slots.map(() => textColor),
    pieStrokeColor: cardBg,
    pieOuterStrokeColor: cardBg,
  };
}
