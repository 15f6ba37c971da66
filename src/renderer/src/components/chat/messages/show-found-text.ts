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

function findRanges(element: Element, texts: string[]): Range[] {
  const ranges: Range[] = [];
  const expressions = texts.map((text) => expressionFor(text, 'gi'));
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    for (const { index, 0: found } of expressions.flatMap((one) => [...node.data.matchAll(one)])) {
      const range = new Range();
      range.setStart(node, index);
      range.setEnd(node, index + found.length);
      ranges.push(range);
    }
  }
  return ranges;
}
