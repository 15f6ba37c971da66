import type { RenderResult } from 'mermaid';

import { type ChartTheme, mixColors } from '../../../../lib/chart-theme';
import { GAP, LABEL_FONT_SIZE, widestOf } from './chart-parts';
import { turnDark } from './data-colors';
import { showLetters } from './diagram-text';
import { keepWords, quoteLabels, turnDiagram, withoutIcons, withoutTheme } from './diagram-words';
import { ganttLook, mendGantt } from './gantt';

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

/**
 * Renders a diagram as SVG for a place of this width. One with a syntax error gets a second try with quoted labels, and
 * one that is much too wide is turned.
 */
export async function drawDiagram(
  id: string,
  code: string,
  theme: ChartTheme,
  width: number,
): Promise<string> {
  const mermaid = await ensureMermaidInitialized(theme.isDark ? 'dark' : 'neutral');
  const isNarrow = width < NARROW;
  const gantt = ganttLook(code, width);
  const config = {
    gantt,
    sequence: {
      wrap: true,
      ...((isNarrow || width < ACTOR_WIDTH * countActors(code)) && {
        width: 110,
        actorMargin: 20,
        diagramMarginX: 10,
      }),
    },
    mindmap: { maxNodeWidth: 140 },
    xyChart: {
      width: Math.max(Math.min(Math.max(width, 320), 700), widthOfNames(code)),
      height: 380,
      xAxis: { labelFontSize: LABEL_FONT_SIZE },
    },
    journey: {
      diagramMarginX: 10,
      ...(isNarrow
        ? { width: 86, height: 60, taskMargin: 4, leftMargin: 60 }
        : { width: 100, taskMargin: 10, leftMargin: 90 }),
    },
    kanban: { sectionWidth: isNarrow ? 160 : 200 },
    timeline: { leftMargin: 50, padding: 5, diagramMarginX: 0 },
    themeVariables: colorsFor(theme),
  };
  const draw = (text: string) => mermaid.render(id, text, { config });
  const drawMended = (text: string) =>
    draw(text).catch((error) => {
      const quoted = quoteLabels(text);
      const fail = () => Promise.reject(error);
      return quoted === text ? fail() : draw(quoted).catch(fail);
    });
  const kept = paintLines(keepWords(withoutIcons(withoutTheme(code))), theme);
  const drawing = await drawMended(kept);
  if (drawing.diagramType === 'gantt') return finish(mendGantt(drawing, gantt), LEAST_GANTT_SCALE);
  const turned = turnDiagram(kept);
  const isTooWide = width > 0 && drawing.width * TURNED_BELOW > width;
  if (!isTooWide || turned === kept) return finish(drawing);
  const other = await drawMended(turned);
  return finish(other.width < drawing.width ? other : drawing);
}

const LINE_STYLE = /^[ \t]*(?:style|classDef|linkStyle)[ \t](?!.*\bfill:).*$/gm;

/** Black lines and words would be lost in a dark window, unless they have a ground of their own. */
function paintLines(code: string, theme: ChartTheme): string {
  if (!theme.isDark) return code;
  return code.replace(LINE_STYLE, (line) =>
    line.replace(/(?<=: ?)(?:#[\da-f]+|[a-z]+)/gi, (color) => turnDark(color, theme)),
  );
}

/** Fits a drawing into its card, and lets screen readers read it. */
function finish({ svg, width, height }: RenderResult, leastScale = LEAST_SCALE): string {
  const style = fitCard(width, height, leastScale);
  return showLetters(svg).replace(/<svg[^>]*>/, (head) =>
    readable(head).replace(' style="', ` style="${style}`),
  );
}

/** For screen readers: an image would hide its words, and its kind has an English name. */
const readable = (head: string): string =>
  head.replace(' role="img"', ' role="group"').replace(/ aria-roledescription="[^"]*"/, '');

/** The height that a card has for its diagram. */
const CARD_HEIGHT = 388;
/** The sizes down to which letters are made smaller, as parts of their own. */
const LEAST_SCALE = 0.65;
const LEAST_GANTT_SCALE = 0.9;
const LEAST_SCALE_OF_HIGH_ONES = 0.74;

/** Makes a diagram smaller that does not fit into its card. It scrolls where its words would be too small. */
function fitCard(width: number, height: number, leastScale: number): string {
  const least = width * leastScale;
  const highest = Math.max(CARD_HEIGHT, height * LEAST_SCALE_OF_HIGH_ONES);
  // A diagram that is only a little too wide becomes a little smaller still.
  return `min-width: clamp(0px, (${0.85 * least}px - 100%) * 999, ${least}px); max-height: ${highest}px; `;
}

/** The names below a bar chart stand beside each other. */
function widthOfNames(code: string): number {
  const names = /^[ \t]*x-axis[^[\r\n]*\[([^\]\r\n]*)\]/m.exec(code)?.[1]?.split(',') ?? [];
  return names.length * (widestOf(names.map((name) => name.trim())) + GAP) + 50;
}

/** In pixels, in a sequence diagram that has been made as small as it may be. */
const ACTOR_WIDTH = 130;
const countActors = (code: string): number => code.match(/^[ \t]*(?:participant|actor)\s/gm)?.length ?? 0;

const NARROW = 480;
/** Letters are 16 pixels high in most diagrams; made smaller than this, they could not be read. */
const TURNED_BELOW = 0.62;

/** Whether a diagram is drawn in another way where it has less room. */
export const dependsOnWidth = (code: string): boolean =>
  /^[ \t]*(?:gantt|timeline|flowchart|graph|sequenceDiagram|xychart|journey|kanban)\b/m.test(code);

const SCALE_SLOTS = 12;
const TINT = 0.35;

/** Pale or dim colors of the theme, for what the themes of the library draw grey on grey. */
function colorsFor({ isDark, palette, cardBg, textColor, borderColor, subtextColor }: ChartTheme): object {
  const tint = (at: number, share = TINT) => mixColors(palette[at % palette.length]!, cardBg, share);
  const slots = Array.from({ length: SCALE_SLOTS }, (_, slot) => tint(slot));
  const eight = (name: string, colorOf: (at: number) => string) =>
    Object.fromEntries(Array.from({ length: 8 }, (_, at) => [`${name}${at}`, colorOf(at)]));
  const slices = slots.map((_, slot) => [`pie${slot + 1}`, tint(slot, slot < palette.length ? 0.65 : 0.35)]);
  return {
    ...(isDark && Object.fromEntries(slices)),
    ...(!isDark && {
      cScale: slots,
      cScaleLabel: slots.map(() => textColor),
      pieStrokeColor: cardBg,
      pieOuterStrokeColor: cardBg,
      git0: tint(0, 0.5), // also the middle of a mind map
      ...eight('gitBranchLabel', () => textColor),
    }),
    ...eight('fillType', (at) => tint(at)),
    sectionBkgColor: tint(0, 0.08),
    sectionBkgColor2: tint(0, 0.08),
    altSectionBkgColor: cardBg,
    gridColor: borderColor,
    excludeBkgColor: mixColors(subtextColor, cardBg, 0.12),
    taskBkgColor: tint(0),
    taskBorderColor: palette[0],
    activeTaskBkgColor: tint(1),
    activeTaskBorderColor: palette[1],
    doneTaskBkgColor: mixColors(subtextColor, cardBg, 0.25),
    doneTaskBorderColor: subtextColor,
    critBkgColor: tint(4),
    critBorderColor: palette[4],
    taskTextColor: textColor,
    taskTextLightColor: textColor,
    taskTextDarkColor: textColor,
    taskTextOutsideColor: textColor,
    noteBkgColor: tint(3, 0.25),
    noteBorderColor: tint(3, 0.6),
    noteTextColor: textColor,
    xyChart: { backgroundColor: 'transparent', plotColorPalette: palette.join(',') },
  };
}
