/**
 * Keeps the text at the top of a scrolled list where it is when the list gets another width, e.g. because a preview
 * opens beside it. The browser's scroll anchoring does not do that.
 */
export function createReadingPlace(list: HTMLElement) {
  let place = { element: list as Element, part: 0 };
  let width = list.clientWidth;

  return {
    remember(): void {
      const edge = list.getBoundingClientRect().top;
      const isInView = (element: Element) =>
        element.getBoundingClientRect().bottom > edge && getComputedStyle(element).position !== 'sticky';
      let element: Element = list;
      for (let next: Element | undefined = list; next; next = [...next.children].find(isInView))
        element = next;
      const { top, height } = element.getBoundingClientRect();
      place = { element, part: (edge - top) / (height || 1) };
      width = list.clientWidth;
    },
    /** Does nothing unless the width has changed. */
    restore(): void {
      if (list.clientWidth === width) return;
      width = list.clientWidth;
      if (place.element === list || !place.element.isConnected) return;
      const { top, height } = place.element.getBoundingClientRect();
      list.scrollTop += top + place.part * (height || 1) - list.getBoundingClientRect().top;
    },
  };
}
