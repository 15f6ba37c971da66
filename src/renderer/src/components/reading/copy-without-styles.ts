/** Controls and drawings, which are no part of the text, and what is folded away. */
const LEFT_OUT =
  'button:not(.image-frame), figcaption, svg, canvas, .sr-only, .folding-body:not([data-open])';
const KEPT_ATTRIBUTES = new Set(['href', 'src', 'alt', 'start', 'value', 'type', 'checked']);
/** What the selected text looks like even when only a part of it is selected. */
const FORMAT = 'pre, code, strong, em, del, a';
/** What rows and items are nothing without. */
const FRAME = 'table, thead, tbody, tr, ol, ul';

/**
 * Clipboard: copies the text of answers and notes without the styles of the window. The browser would add them all, and
 * pasted into a letter a dark answer would stand there white on black.
 */
export function copyWithoutStyles(): void {
  document.addEventListener('copy', (event) => {
    const selection = getSelection();
    if (event.defaultPrevented || selection?.type !== 'Range') return;
    const range = selection.getRangeAt(0);
    const place = range.commonAncestorContainer;
    const around = place instanceof Element ? place : place.parentElement;
    if (!around?.closest('.reading') && !around?.querySelector('.reading')) return;
    event.clipboardData?.setData('text/html', toPlainHtml(range, around));
    event.clipboardData?.setData('text/plain', toPlainText(selection, range, around));
    event.preventDefault();
  });
}

function toPlainHtml(range: Range, around: Element): string {
  const copy = document.createElement('div');
  copy.append(range.cloneContents());
  if (range.endOffset === 0) dropEmptyEnd(copy);
  let isFrame = true; // a text within one cell or item stays a text
  for (let outer: Element | null = around; outer; outer = outer.parentElement) {
    isFrame &&= outer.matches(FRAME);
    if (!isFrame && !outer.matches(FORMAT)) continue;
    const wrapper = outer.cloneNode() as Element;
    wrapper.append(...copy.childNodes);
    copy.append(wrapper);
  }
  keepNumbers(range, copy);
  copy.querySelectorAll('.diff-view > span').forEach((line) => line.append('\n'));
  copy.querySelectorAll(LEFT_OUT).forEach((element) => element.remove());
  copy.querySelectorAll('.whitespace-pre-wrap').forEach(writeLineEnds);
  copy
    .querySelectorAll('.image-frame')
    .forEach((frame) => frame.replaceWith(...frame.querySelectorAll('img')));
  for (const element of copy.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) {
      const isDeadLink = name === 'href' && !/^(?:https?|mailto):/i.test(element.getAttribute(name) ?? '');
      if (isDeadLink || !KEPT_ATTRIBUTES.has(name)) element.removeAttribute(name);
    }
  }
  return copy.innerHTML;
}

/** The lines of a question are only a matter of its style. */
function writeLineEnds(element: Element): void {
  const pieces = [...element.childNodes].flatMap((node): (Node | string)[] => {
    if (node instanceof Element) writeLineEnds(node);
    if (!(node instanceof Text)) return [node];
    return node.data
      .split('\n')
      .flatMap((line, at) => (at > 0 ? [document.createElement('br'), line] : line));
  });
  element.replaceChildren(...pieces);
}

/** Three clicks mark a paragraph or a step up to the beginning of the next one, which would be an empty step. */
function dropEmptyEnd(copy: Element): void {
  let last = copy;
  while (last.lastElementChild) last = last.lastElementChild;
  while (last !== copy && last.matches('p, li, ul, ol, h1, h2, h3, h4, h5, h6') && !last.textContent.trim()) {
    const outer = last.parentElement!;
    last.remove();
    last = outer;
  }
}

const numberOf = (item: Element, { start, children }: HTMLOListElement): number =>
  (item as HTMLLIElement).value || start + [...children].indexOf(item);

/** The browser writes steps without their numbers, so these are in the text while it is read. */
function toPlainText(selection: Selection, range: Range, around: Element): string {
  const numbers = [...around.querySelectorAll('ol > li')]
    .filter((item) => range.intersectsNode(item))
    .map((item) => {
      const number = new Text(`${numberOf(item, item.parentElement as HTMLOListElement)}. `);
      (item.querySelector(':scope > p') ?? item).prepend(number);
      return number;
    });
  const { startContainer: start } = range;
  const firstItem = (start instanceof Element ? start : start.parentElement)?.closest('li');
  const first = numbers.find(
    (number) => number.parentElement?.closest('li') === firstItem && range.comparePoint(number, 0) < 0,
  );
  const text = (first?.data ?? '') + String(selection);
  numbers.forEach((number) => number.remove());
  return text;
}

/** The first of the copied steps keeps its number when the steps before it are not selected. */
function keepNumbers({ startContainer, commonAncestorContainer }: Range, copy: Element): void {
  const starts: number[] = [];
  let item = startContainer instanceof Element ? startContainer : startContainer.parentElement;
  for (; item && item !== commonAncestorContainer; item = item.parentElement) {
    const list = item.parentElement;
    if (list instanceof HTMLOListElement) starts.unshift(numberOf(item, list));
  }
  const lists = copy.querySelectorAll('ol');
  starts.forEach((start, depth) => start > 1 && lists[depth]?.setAttribute('start', String(start)));
}
