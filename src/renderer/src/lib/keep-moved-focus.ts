/**
 * For `onCloseAutoFocus` of menus and pop-overs, which restore the focus to their button only after the fade-out. If
 * the menu has opened a dialog or a text field, that has the focus by then and must keep it.
 */
export function keepMovedFocus(event: Event): void {
  const focused = document.activeElement;
  // The focus falls back to the body or to a sheet when the menu closes: nobody has moved it there.
  if (focused && focused !== document.body && focused.role !== 'dialog') event.preventDefault();
}
