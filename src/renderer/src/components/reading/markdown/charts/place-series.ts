import { isRecord, listOr, numberOr } from '../../../../../../shared/values';
import {
  CHART_HEIGHT,
  circle,
  GAP,
  listOf,
  nameOf,
  type Part,
  PLACE,
  type Room,
  widestOf,
  without,
} from './chart-parts';
import { placePie } from './place-pie';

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
              right: nameWidth,
              label: { ...(one.label as Part), width: nameWidth, overflow: 'break' },
            };
      case 'tree':
        return placeTree(one, room);
      case 'graph':
        return one.coordinateSystem ? one : { ...without(one, PLACE), ...box, left: 40, right: 40 };
      case 'sunburst':
        return isAlone ? { ...one, ...circle(room, 1) } : one;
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

/** The text of a line across the chart stands on the line, because there is no room beside it. */
function placeMarks({ markLine }: Part): Part {
  if (!isRecord(markLine)) return {};
  const isAcross = listOf(markLine.data).every(({ xAxis }) => xAxis === undefined);
  const label = { ...(markLine.label as Part), ...(isAcross && { position: 'insideEndTop' }) };
  return { markLine: { symbol: 'none', ...markLine, label } };
}

/** The numbers in stacked bars: none where there is nothing to see. */
function placeBar(bar: Part): Part {
  if (!bar.stack || !isRecord(bar.label) || !bar.label.show) return {};
  const hideZero = (item: unknown) => (item === 0 ? { value: 0, label: { show: false } } : item);
  return { data: listOr(bar.data).map(hideZero) };
}

const PALE_AREA = { opacity: 0.2 };

/** The areas below lines hide each other unless they are stacked. */
const placeLine = ({ areaStyle, stack }: Part): Part =>
  areaStyle && !stack ? { areaStyle: { ...PALE_AREA, ...(areaStyle as Part) } } : {};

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

/** The arc of a gauge is open below, so its middle lies low. */
function placeGauge({ endAngle }: Part, room: Room): Part {
  const { width, top, bottom } = room;
  if (numberOr(endAngle, -45) < -90) return circle(room, 1);
  const radius = Math.min((CHART_HEIGHT - top - bottom) / 1.75, width / 2);
  return { center: [width / 2, top + radius], radius };
}
