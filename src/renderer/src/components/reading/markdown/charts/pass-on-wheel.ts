/**
 * Scroll chaining for a box within a text that scrolls: at its end the wheel goes on to the text. The browser itself does
 * so only after a pause, which feels as if the wheel were stuck. Use it as a `ref`.
 */
export function passOnWheel(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return undefined;
  const pass = (event: WheelEvent) => {
    const { scrollTop, scrollHeight, clientHeight } = box;
    const rest = event.deltaY > 0 ? scrollHeight - clientHeight - scrollTop : scrollTop;
    const isVertical = Math.abs(event.deltaY) > Math.abs(event.deltaX);
    if (!isVertical || event.ctrlKey || rest > 1) return;
    if (event.cancelable) event.preventDefault(); // or the browser would scroll the text as well
    scrollerAround(box)?.scrollBy({ top: event.deltaY, behavior: 'instant' });
  };
  box.addEventListener('wheel', pass, { passive: false });
  return () => box.removeEventListener('wheel', pass);
}

function scrollerAround(box: HTMLElement): Element | null {
  let outer = box.parentElement;
  while (
    outer &&
    !(outer.scrollHeight > outer.clientHeight && /auto|scroll/.test(getComputedStyle(outer).overflowY))
  ) {
    outer = outer.parentElement;
  }
  return outer;
}
