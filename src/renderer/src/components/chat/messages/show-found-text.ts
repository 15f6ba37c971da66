import { expressionFor } from '../../../../../shared/match-words';

/** The name of the highlight in messages.css. */
const HIGHLIGHT = 'found';

/**
 * Marks the words of a search in an element, without changing its DOM. Returns the first place; undefined when they stand in
 * a part that is collapsed.
 */
export function markFoundText(element: Element, text: string): Range | undefined {
  const ranges = findRanges(element, [text]);
  if (ranges.length === 0) ranges.push(...findRanges(element, text.split(/\s+/).filter(Boolean)));
  CSS.highlights.set(HIGHLIGHT, new Highlight(...ranges));
  return ranges[0];
}

export function unmarkFoundText(): void {
  CSS.highlights.delete(HIGHLIGHT);
}

/** A part of the words may be bold, and then stands in an element of its own. */
function findRanges(element: Element, texts: string[]): Range[] {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const nodes: { node: Text; start: number }[] = [];
  let shown = '';
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    nodes.push({ node, start: shown.length });
    shown += node.data;
  }
  const places = texts.flatMap((text) => [...shown.matchAll(expressionFor(text, 'gi'))]);
  return places.flatMap(({ index, 0: { length } }) => {
    const first = nodes.findLast(({ start }) => start <= index);
    const last = nodes.findLast(({ start }) => start < index + length);
    if (!first || !last) return [];
    const range = new Range();
    range.setStart(first.node, index - first.start);
    range.setEnd(last.node, index + length - last.start);
    return [range];
  });
}
