/** Controls and drawings, which are no part of the text. */
const LEFT_OUT = 'button:not(.image-frame), figcaption, svg, canvas, .sr-only';
const KEPT_ATTRIBUTES = new Set(['href', 'src', 'alt', 'start', 'type', 'checked']);
/** What the selected text looks like even when only a part of it is selected. */
const FORMAT = 'pre, code, strong, em, del, a';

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
    event.clipboardData?.setData('text/plain', String(selection));
    event.preventDefault();
  });
}

function toPlainHtml(range: Range, around: Element): string {
  const copy = document.createElement('div');
  copy.append(range.cloneContents());
  for (let outer: Element | null = around; outer; outer = outer.parentElement) {
    if (!outer.matches(FORMAT)) continue;
    const format = outer.cloneNode() as Element;
    format.append(...copy.childNodes);
    copy.append(format);
  }
  copy.querySelectorAll(LEFT_OUT).forEach((element) => element.remove());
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
