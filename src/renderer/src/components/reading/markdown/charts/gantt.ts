import type { RenderResult } from 'mermaid';

import { estimateTextWidth } from './text-width';

const GANTT_FONT_SIZE = 13;
const LEAST_ROOM_FOR_BARS = 200;
const ROOM_FOR_YEARS = 600;

interface GanttLook {
  barHeight: number;
  useWidth: number;
}

/** The library draws a Gantt chart 1200 pixels wide, with tiny letters after it has been scaled down. */
export function ganttLook(code: string, width: number): GanttLook & Record<string, unknown> {
  const widestOf = (names: RegExp) =>
    [...code.matchAll(names)].reduce(
      (widest, [, name = '']) => Math.max(widest, estimateTextWidth(name.trim(), GANTT_FONT_SIZE)),
      40,
    );
  const leftPadding = Math.min(widestOf(/^[ \t]*section[ \t]+(.+)$/gm) + 20, 200);
  const names = widestOf(/^(.+?):/gm);
  const hasRoomBeside = width >= 1.5 * leftPadding + names + LEAST_ROOM_FOR_BARS;
  return {
    ...(hasRoomBeside ? { barHeight: 24 } : NAMES_ABOVE),
    useWidth: hasRoomBeside ? width : Math.max(width, leftPadding + names + END),
    ...(width < ROOM_FOR_YEARS && { axisFormat: '%m-%d' }),
    fontSize: GANTT_FONT_SIZE,
    sectionFontSize: GANTT_FONT_SIZE,
    leftPadding,
  };
}

/** Without room beside the bars their names stand above them. */
const NAMES_ABOVE = { barHeight: 10, barGap: 24, topPadding: 64 };
const NAME_HEIGHT = 18;
const END = 20;

/** Changes what the library draws on top of each other. */
export function mendGantt(drawing: RenderResult, { barHeight, useWidth }: GanttLook): RenderResult {
  const svg = nameSomeDays(drawing.svg);
  if (barHeight > NAMES_ABOVE.barHeight) return { ...drawing, svg: moveMilestones(svg) };
  // The library has made the drawing wider for names beside the bars.
  const ownWidth = svg
    .replace(/viewBox="\S+ 0 \S+/, `viewBox="0 0 ${useWidth}`)
    .replace(/max-width:[\d.]+px/, `max-width:${useWidth}px`);
  return { ...drawing, width: useWidth, svg: nameAboveBars(ownWidth, useWidth - END) };
}

const DAY = /(<g class="tick"[^>]*><line[^>]*\/>)<text x="([\d.]+)"[^>]*>([^<]*)<\/text>/g;
const DAY_FONT_SIZE = 10;

/** The days below the chart: one that would touch the day before has a line and no name. */
function nameSomeDays(svg: string): string {
  let end = -Infinity;
  let before = '';
  return svg.replace(DAY, (tick, line: string, middle: string, name: string) => {
    const half = estimateTextWidth(name, DAY_FONT_SIZE) / 2;
    if (name === before || Number(middle) - half < end) return line;
    end = Number(middle) + half + DAY_FONT_SIZE;
    before = name;
    return tick;
  });
}

const MILESTONE = /<rect class="task milestone [^>]*data-id="([^"]*)"[^>]* x="([\d.]+)"/g;
const NAME_BEFORE =
  /(<text class="taskTextOutsideLeft [^"]*milestoneText" data-id="([^"]*)"[^>]* x=")[\d.]+/g;

/** A name to the left of its milestone ends before it. */
function moveMilestones(svg: string): string {
  const places = new Map([...svg.matchAll(MILESTONE)].map(([, id, x]) => [id, Number(x)]));
  return svg.replace(NAME_BEFORE, (_, start: string, id: string) => `${start}${(places.get(id) ?? 0) - 5}`);
}

const BAR = /<rect class="task [^>]*data-id="([^"]*)"[^>]* x="([\d.]+)" y="([\d.]+)"/g;
const NAME =
  /(<text class="taskText[^>]* data-id="([^"]*)"[^>]*) x="[^"]*" y="[^"]*" text-anchor="\w+"([^>]*>)([^<]*)/g;
const SECTION = /(<rect class="section [^>]* y=")([\d.]+)/g;

function nameAboveBars(svg: string, end: number): string {
  const bars = new Map([...svg.matchAll(BAR)].map(([, id, x, y]) => [id, { x: Number(x), y: Number(y) }]));
  return svg
    .replace(NAME, (text, start: string, id: string, rest: string, name: string) => {
      const bar = bars.get(id);
      if (!bar) return text;
      const x = Math.min(bar.x, end - estimateTextWidth(name, GANTT_FONT_SIZE));
      return `${start} x="${x}" y="${bar.y - 5}" text-anchor="start"${rest}${name}`;
    })
    .replace(SECTION, (_, start: string, y: string) => `${start}${Number(y) - NAME_HEIGHT}`);
}
