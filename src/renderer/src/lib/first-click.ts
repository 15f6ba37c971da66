const CONTROLS =
  'button, a, summary, label, [type="checkbox"], [type="radio"], [role="button"], [role="option"]';

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest(CONTROLS) : null;

/**
 * Double click protection for the whole window: the second click presses nothing. By then another button often stands
 * in the place of the first one, or the same button asks something else. Key presses always count. A button that one
 * presses many times in a row, such as "Next page", has the attribute `data-repeats`.
 */
export function ignoreSecondClicks(): void {
  let pressed: Element | null = null;
  const handleMouseDown = (event: MouseEvent) => {
    // A second click also selects a word: one that happens to stand in the place of a button that is gone or fading.
    if (event.detail <= 1) pressed = controlAt(event.target);
    else if (pressed && controlAt(event.target) !== pressed) event.preventDefault();
  };
  const handleClick = (event: MouseEvent) => {
    const control = controlAt(event.target);
    const isRepeated = control === pressed && control?.hasAttribute('data-repeats');
    if (event.detail <= 1 || isRepeated || !(control || pressed)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('mousedown', handleMouseDown, { capture: true });
  addEventListener('click', handleClick, { capture: true });
}
