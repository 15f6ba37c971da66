const FOCUSABLE = 'button:not(:disabled, [tabindex="-1"]), [tabindex="0"], [contenteditable="true"]';

/** Call it when an element is about to go: if it has the focus, what follows takes that over, else it would be lost. */
export function passFocusOn(leaving: Element): void {
  if (!leaving.contains(document.activeElement)) return;
  const next = [...document.querySelectorAll<HTMLElement>(FOCUSABLE)].find(
    (element) =>
      !leaving.contains(element) &&
      leaving.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
  next?.focus();
}
