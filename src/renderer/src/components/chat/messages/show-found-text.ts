/** The name of the highlight in messages.css. */
const HIGHLIGHT = 'found';

/**
 * Marks the words of a search in an element, without changing its DOM. Returns the first place; undefined when they stand in
 * a part that is collapsed.
 */
export function markFoundText(element: Element, text: string): Range | undefined {
  const ranges = findRanges(element, [text.toLowerCase()]);
  if (ranges.length === 0)
    ranges.push(...findRanges(element, text.toLowerCase().split(/\s+/).filter(Boolean)));
  CSS.highlights.set(HIGHLIGHT, new Highlight(...ranges));
  return ranges[0];
}

export function unmarkFoundText(): void {
  CSS.highlights.delete(HIGHLIGHT);
}

function findRanges(element: Element, texts: string[]): Range[] {
  const ranges: Range[] = [];
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    const lowerCase = node.data.toLowerCase();
    for (const text of texts) {
      for (let at = lowerCase.indexOf(text); at >= 0; at = lowerCase.indexOf(text, at + text.length)) {
        const range = new Range();
        range.setStart(node, at);
        range.setEnd(node, Math.min(at + text.length, node.length));
        ranges.push(range);
      }
    }
  }
  return ranges;
}
