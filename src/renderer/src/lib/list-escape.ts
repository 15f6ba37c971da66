/**
 * Where the page draws the list of a drop-down itself, Escape closes the list and still travels on to the dialog
 * around it, which would close as well. Stopped here, before anything else hears of it, it only closes the list.
 */
export function keepEscapeInLists(): void {
  if (!CSS.supports('selector(select:open)')) return;
  window.addEventListener(
    'keydown',
    (event) => {
      const inList = event.target instanceof Element && event.target.closest('select:open');
      if (event.key === 'Escape' && inList) event.stopPropagation();
    },
    { capture: true },
  );
}
