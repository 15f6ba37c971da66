import { isRecord, listOr, textOr } from '../../../../../../shared/values';
import { CHART_HEIGHT, GAP, listOf, type Part, withoutPlace } from './chart-parts';

/** Series that stand in a place of their own, and not on axes; several pies share theirs. */
export const hasOwnPlace = ({ type }: Part): boolean =>
  /^(?:sunburst|gauge|funnel|treemap|sankey|tree|graph)$/.test(textOr(type, ''));

/** Places a series above what stands below the chart. */
export function placeSeries(one: Part, isAlone: boolean, bottom: number): Part {
  const height = CHART_HEIGHT - bottom;
  const box = { ...withoutPlace(one), top: GAP, bottom: bottom + GAP, left: GAP, right: GAP };
  const amongNames = { ...box, top: 24, bottom: bottom + 24, left: 60, right: 60 };
  switch (one.type) {
    case 'pie':
      return { ...withoutPlace(one), bottom, ...(isAlone && sizePie(one)) };
    case 'sunburst':
    case 'gauge':
      return { ...one, center: ['50%', height / 2], radius: 0.47 * height };
    case 'treemap':
      return { ...box, leafDepth: null, nodeClick: false, breadcrumb: { show: false } }; // all groups are open
    case 'sankey':
      return { ...box, right: 130 };
    case 'tree':
      return one.layout === 'radial' || /^(?:TB|BT|vertical)$/.test(String(one.orient))
        ? amongNames
        : { ...amongNames, left: 140, right: 140 };
    case 'graph':
      return { ...amongNames, ...forcesFor(one) };
    case 'funnel':
      return box;
    default:
      return placeOnAxes(one);
  }
}

const INSIDE = /^(?:center|inside|inner)$/;

/** A pie fills the chart, with room for names beside it, and a ring stays as thick as it was. */
function sizePie(pie: Part): Part {
  const { show, position } = isRecord(pie.label) ? pie.label : {};
  const outer = show === false || INSIDE.test(String(position)) ? 95 : 68;
  const [inner = 0, whole = 1] = listOr(pie.radius).map((part) => Number.parseFloat(String(part)));
  return { center: ['50%', '50%'], radius: [`${(inner / whole) * outer}%`, `${outer}%`] };
}

/** As large as the chart; the forces of an option are made for another size, or missing. */
function forcesFor({ layout, data, nodes }: Part): Part {
  if (layout !== 'force') return {};
  const count = listOf(data ?? nodes).length;
  const force = { repulsion: Math.min(400, 2500 / count), edgeLength: 220 / Math.sqrt(count), gravity: 0.2 };
  return { force };
}

/** Areas hide each other unless they are stacked, and so do the names at the ends of lines. A zero has no room in a stack. */
function placeOnAxes(one: Part): Part {
  const hideZero = (item: unknown) => (item === 0 ? { value: 0, label: { show: false } } : item);
  const isNumbered = isRecord(one.label) && one.label.show && Array.isArray(one.data);
  return {
    ...one,
    ...(isRecord(one.areaStyle) && !one.stack && { areaStyle: { opacity: 0.25, ...one.areaStyle } }),
    ...(one.endLabel ? { labelLayout: { moveOverlap: 'shiftY' } } : {}),
    ...(one.stack && isNumbered ? { data: listOr(one.data).map(hideZero) } : {}),
  };
}

/** The room for names behind lines, and for numbers behind horizontal bars. */
export function roomAtEnd({ endLabel, label }: Part): number {
  if (isRecord(endLabel) && endLabel.show) return 100;
  return isRecord(label) && label.show && label.position === 'right' ? 48 : 2 * GAP;
}
