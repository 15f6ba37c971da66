import { estimateTextWidth } from './text-width';

const GANTT_FONT_SIZE = 13;
const LEAST_ROOM_FOR_BARS = 200;
const ROOM_FOR_YEARS = 600;

/** The library draws a Gantt chart 1200 pixels wide, with tiny letters after it has been scaled down. */
export function ganttLook(code: string, width: number): object {
  const widestOf = (names: RegExp) =>
    [...code.matchAll(names)].reduce(
      (widest, [, name = '']) => Math.max(widest, estimateTextWidth(name.trim(), GANTT_FONT_SIZE)),
      40,
    );
  const leftPadding = Math.min(widestOf(/^\s*section\s+(.+)$/gm) + 20, 200);
  const names = Math.min(widestOf(/^([^:\n]+):/gm), 300);
  return {
    useWidth: Math.max(width, 1.5 * leftPadding + names + LEAST_ROOM_FOR_BARS),
    ...(width < ROOM_FOR_YEARS && { axisFormat: '%m-%d' }),
    fontSize: GANTT_FONT_SIZE,
    sectionFontSize: GANTT_FONT_SIZE,
    barHeight: 24,
    leftPadding,
  };
}

/** What the library draws on top of each other. */
export const mendGantt = (svg: string): string => moveMilestones(nameSomeDays(svg));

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
