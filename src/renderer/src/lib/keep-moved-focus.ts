/**
 * For `onCloseAutoFocus` of menus and pop-overs: these give the focus back to their button, and do so only after they
 * have faded out. A field or a button in a dialog that was opened from them has the focus by then and must keep it.
 */
export function keepMovedFocus(event: Event): void {
  const focused = document.activeElement;
  // A page or a sheet that holds the focus itself only caught it when the menu went.
  if (focused && focused !== document.body && focused.role !== 'dialog') event.preventDefault();
}
