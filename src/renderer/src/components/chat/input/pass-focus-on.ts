const FOCUSABLE = 'button:not(:disabled, [tabindex="-1"]), [tabindex="0"], [contenteditable="true"]';

/** Moves the focus from an element that is about to be removed to the next focusable one; else it would be lost. */
export function passFocusOn(leaving: Element): void {
  if (!leaving.contains(document.activeElement)) return;
  const next = [...document.querySelectorAll<HTMLElement>(FOCUSABLE)].find(
    (element) =>
      !leaving.contains(element) &&
      leaving.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
  next?.focus();
}
