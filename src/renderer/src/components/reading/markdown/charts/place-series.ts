import { isRecord, listOr, numberOr } from '../../../../../../shared/values';
import {
  CHART_HEIGHT,
  circle,
  depthOfArc,
  GAP,
  LABEL_FONT_SIZE,
  listOf,
  nameOf,
  type Part,
  placeArc,
  PLACE,
  type Room,
  widestOf,
  without,
} from './chart-parts';
import { placePie } from './place-pie';
import { wrapText } from './text-width';

export function placeSeries(series: Part[], room: Room): Part[] {
  const isAlone = series.length === 1;
  return series.map((one) => {
    const data = listOf(one.data ?? one.nodes);
    const nameWidth = Math.min(widestOf(data.map(nameOf)) + GAP, Math.max(80, room.width * 0.3));
    const box = { top: room.top, bottom: room.bottom, left: 0, right: 0 };
    switch (one.type) {
      case 'pie':
        return { ...without(one, PLACE), ...box, ...placePie(one, series, room) };
      case 'funnel':
        // Beside the funnel, because its lower parts are narrower than their names.
        return isAlone
          ? {
              ...without(one, PLACE),
              ...box,
              right: nameWidth + 2 * GAP,
              label: { ...(one.label as Part), position: 'right' },
            }
          : one;
      case 'treemap':
        return { ...without(one, PLACE), ...box, ...placeTreemap(one, room) };
      case 'sankey':
        return one.orient === 'vertical'
          ? one
          : {
              ...without(one, PLACE),
              ...box,
              right: nameWidth + GAP, // the names do not touch their nodes
              label: { ...(one.label as Part), width: nameWidth, overflow: 'break' },
            };
      case 'tree':
        return placeTree(one, room);
      case 'graph':
        return one.coordinateSystem ? one : { ...without(one, PLACE), ...placeGraph(one, data.length, room) };
      case 'sunburst':
        return isAlone ? { ...one, ...placeSunburst(one, room) } : one;
      case 'gauge':
        return isAlone ? { ...one, ...placeGauge(one, room) } : one;
      case 'heatmap':
        return { ...one, label: { ...(one.label as Part), ...(isTooFine(one, room) && { show: false }) } };
      default:
        return {
          labelLayout: { hideOverlap: true },
          ...one,
          ...placeMarks(one),
          ...(one.type === 'bar' && placeBar(one)),
          ...(one.type === 'line' && placeLine(one)),
        };
    }
  });
}

/** Whether the cells of a heat map are narrower than numbers. */
function isTooFine({ data }: Part, { width }: Room): boolean {
  const columns = new Set(listOr(data).map((cell) => listOr(isRecord(cell) ? cell.value : cell)[0]));
  return (width - 80) / columns.size < 20;
}

function placeMarks({ markLine, markPoint }: Part): Part {
  return {
    ...(isRecord(markLine) && placeLineAcross(markLine)),
    ...(isRecord(markPoint) && namePoint(markPoint)),
  };
}

/** A dot with its number above it. The pin of the library is too small for most numbers. */
const namePoint = (markPoint: Part): Part => ({
  markPoint: {
    ...without(markPoint, ['symbol', 'symbolSize']),
    symbol: 'circle',
    symbolSize: 8,
    label: { ...(markPoint.label as Part), position: 'top' },
  },
});

/** The text of a line across the chart stands on the line, because there is no room beside it. */
function placeLineAcross(markLine: Part): Part {
  const placeText = (line: unknown): unknown =>
    isRecord(line) && line.xAxis === undefined
      ? { ...line, label: { ...(line.label as Part), position: 'insideEndTop' } }
      : line;
  return { markLine: { symbol: 'none', ...markLine, data: listOr(markLine.data).map(placeText) } };
}

const WIDEST_BAR = 80;

/** A few bars do not fill the chart. The numbers in stacked ones: none where there is nothing to see. */
function placeBar(bar: Part): Part {
  const barMaxWidth = bar.barMaxWidth ?? WIDEST_BAR;
  if (!bar.stack || !isRecord(bar.label) || !bar.label.show) return { barMaxWidth };
  const hideZero = (item: unknown) => (item === 0 ? { value: 0, label: { show: false } } : item);
  return { barMaxWidth, data: listOr(bar.data).map(hideZero) };
}

const NODE_NAME = 20;

/** A graph (network) as large as the room: the forces of an option are made for another size, or missing. */
function placeGraph({ layout, force, label }: Part, nodeCount: number, { top, bottom }: Room): Part {
  const forces = {
    repulsion: Math.min(400, 2500 / nodeCount),
    edgeLength: 150 / Math.sqrt(nodeCount),
    gravity: 0.2,
  };
  return {
    top: top + GAP,
    bottom: bottom + NODE_NAME,
    left: 40,
    right: 40,
    ...(layout === 'force' && { force: { ...(force as Part), ...forces } }),
    label: { position: 'bottom', ...(label as Part) }, // most names are wider than their nodes
    labelLayout: { hideOverlap: true },
  };
}

const depthOf = (nodes: unknown): number =>
  listOf(nodes).reduce((depth, { children }) => Math.max(depth, 1 + depthOf(children)), 0);

/** The names in a sunburst stay within their rings. */
function placeSunburst({ data, label }: Part, room: Room): Part {
  const place = circle(room, 1);
  const width = (place.radius as number) / depthOf(data) - GAP;
  const formatter = ({ name }: { name: string }) => wrapText(name, LABEL_FONT_SIZE, width);
  return { ...place, label: { formatter, ...(label as Part) } };
}

const PALE_AREA = { opacity: 0.2 };

/** The areas below lines hide each other unless they are stacked. */
const placeLine = ({ areaStyle, stack, endLabel, label }: Part): Part => ({
  ...(areaStyle && !stack ? { areaStyle: { ...PALE_AREA, ...(areaStyle as Part) } } : {}),
  // The names at the ends of two lines stand beside each other, where one would hide the other.
  ...(isRecord(endLabel) && !(isRecord(label) && label.show)
    ? { labelLayout: { moveOverlap: 'shiftY' } }
    : {}),
});

/** Groups have their names above them. The way back stands below, where a click leads into a group. */
function placeTreemap(treemap: Part, { bottom }: Room): Part {
  const hasGroups = listOf(treemap.data).some(({ children }) => listOf(children).length > 0);
  const upperLabel = { show: hasGroups, height: 20, ...(treemap.upperLabel as Part) };
  const levels = treemap.levels ?? [{ upperLabel: { show: false } }]; // the whole has no name
  if (!treemap.leafDepth) return { upperLabel, levels, nodeClick: false, breadcrumb: { show: false } };
  return { upperLabel, levels, bottom: bottom + 28, breadcrumb: { ...(treemap.breadcrumb as Part), bottom } };
}

const leavesOf = (nodes: unknown): Part[] =>
  listOf(nodes).flatMap((node) => (listOf(node.children).length > 0 ? leavesOf(node.children) : [node]));

/** A tree grows from left to right, between the name of its root and those of its leaves. */
function placeTree(tree: Part, { top, bottom }: Room): Part {
  if (tree.layout === 'radial' || (tree.orient && tree.orient !== 'LR')) {
    const nameHeight = 3 * GAP; // above the root or below the leaves
    const height = { top: top + nameHeight, bottom: bottom + nameHeight };
    return { ...without(tree, ['top', 'bottom', 'height']), ...height };
  }
  const leaves = isRecord(tree.leaves) ? tree.leaves : {};
  const before = { position: 'left', align: 'right', verticalAlign: 'middle' };
  return {
    ...without(tree, PLACE),
    top: top + GAP,
    bottom: bottom + GAP,
    left: widestOf(listOf(tree.data).map(nameOf)) + 2 * GAP,
    right: widestOf(leavesOf(tree.data).map(nameOf)) + 2 * GAP,
    label: { ...(tree.label as Part), ...before },
    leaves: { ...leaves, label: { ...(leaves.label as Part), ...before, position: 'right', align: 'left' } },
  };
}

/** The height of a text in a gauge, as a share of the radius. */
const TEXT_HEIGHT = 0.12;

/** The arc of a gauge is open below, where its texts may stand. */
function placeGauge({ startAngle, endAngle, title, detail, data }: Part, { width, top, bottom }: Room): Part {
  const endOf = (text: unknown, usual: number) => {
    const [, place = usual] = listOr(isRecord(text) ? text.offsetCenter : undefined);
    return Number.parseFloat(String(place)) / 100 + TEXT_HEIGHT;
  };
  const ends = listOf(data).flatMap((item) => [endOf(item.title, 0), endOf(item.detail, 0)]);
  const depth = depthOfArc(numberOr(startAngle, 225), numberOr(endAngle, -45));
  const lowest = Math.max(depth, endOf(title, 20), endOf(detail, 40), ...ends);
  const { radius, middle } = placeArc(lowest, CHART_HEIGHT - top - bottom - GAP, width / 2);
  return { center: [width / 2, top + middle], radius };
}
