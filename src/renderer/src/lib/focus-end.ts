/** Focuses a field so that one writes on: the browser puts the caret before a text that is already there. */
export function focusEnd(field: HTMLTextAreaElement | null, options?: FocusOptions): void {
  field?.focus(options);
  field?.setSelectionRange(field.value.length, field.value.length);
}
