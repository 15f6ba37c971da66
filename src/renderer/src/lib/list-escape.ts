/**
 * Stops the propagation of Escape from an open drop-down list. Where the page renders the list itself (customizable
 * select), the key would close the list and also the dialog around it.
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
