import { toStylePixels } from './style-pixels';

const SHOW_AFTER_MS = 500;
/** For this long after a tooltip, the next one appears without a delay. */
const NO_DELAY_FOR_MS = 300;
const GAP = 6;
const MARGIN = 8;

/**
 * One tooltip for the whole window, by event delegation: any element sets `data-tip="…"`, and `data-tip-side` when it
 * should not appear below. A component for each button would slow down long lists.
 */
export function startTooltips(): void {
  const tip = document.createElement('div');
  tip.className = 'ui-tip';
  tip.setAttribute('role', 'tooltip');
  let owner: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hiddenAt = -Infinity;

  const show = () => {
    const text = owner?.getAttribute('data-tip');
    if (!owner?.isConnected || !text) return;
    // A text that is its own tooltip needs it only while it is cut off.
    if (text === owner.textContent && owner.scrollWidth <= owner.clientWidth) return;
    tip.textContent = text;
    document.body.append(tip);
    place(tip, owner);
    changes.observe(owner, { attributeFilter: ['data-tip'] });
  };
  const hide = () => {
    clearTimeout(timer);
    changes.disconnect();
    if (tip.isConnected) hiddenAt = performance.now();
    tip.remove();
    owner = null;
  };
  /** Hides the tooltip when its text changes: the button under the pointer has become another one. */
  const changes = new MutationObserver(hide);
  const watch = (target: EventTarget | null, waitMs: number) => {
    const next = target instanceof Element ? target.closest('[data-tip]') : null;
    if (next === owner) return;
    hide();
    owner = next;
    if (next) timer = setTimeout(show, performance.now() - hiddenAt < NO_DELAY_FOR_MS ? 0 : waitMs);
  };

  // The browser reports a resting pointer again when the page moves below it, as when a list closes while somebody types.
  let pointer = '';
  const hasMoved = ({ screenX, screenY }: PointerEvent): boolean => {
    const last = pointer;
    pointer = `${screenX},${screenY}`;
    return pointer !== last;
  };
  document.addEventListener('pointermove', hasMoved, { capture: true, passive: true });
  document.addEventListener('pointerover', (event) => {
    if (!hasMoved(event)) {
      if (!owner?.contains(event.target as Node)) hide();
    } else if (event.pointerType !== 'touch') watch(event.target, SHOW_AFTER_MS);
  });
  document.addEventListener('keyup', (event) => {
    if (event.key === 'Tab') watch(document.activeElement, 0);
  });
  for (const away of ['pointerdown', 'keydown', 'focusout', 'wheel']) {
    document.addEventListener(away, hide, { capture: true, passive: true });
  }
  document.documentElement.addEventListener('pointerleave', hide);
}

function place(tip: HTMLElement, owner: Element): void {
  const at = owner.getBoundingClientRect();
  const { width, height } = tip.getBoundingClientRect();
  const side = owner.getAttribute('data-tip-side') ?? 'bottom';
  const middle = { x: at.left + (at.width - width) / 2, y: at.top + (at.height - height) / 2 };
  const places: Record<string, { x: number; y: number }> = {
    top: { x: middle.x, y: at.top - height - GAP },
    bottom: { x: middle.x, y: at.bottom + GAP },
    left: { x: at.left - width - GAP, y: middle.y },
    right: { x: at.right + GAP, y: middle.y },
  };
  let { x, y } = places[side] ?? middle;
  x = Math.max(MARGIN, Math.min(x, innerWidth - width - MARGIN));
  const field = document.activeElement
    ?.closest('input, textarea, [contenteditable]')
    ?.getBoundingClientRect();
  const coversField =
    field && field.left < x + width && field.right > x && field.top < y + height && field.bottom > y;
  if (coversField || y + height > innerHeight - MARGIN) y = at.top - height - GAP;
  if (y < MARGIN) y = at.bottom + GAP;
  const [left, top] = [x, y].map((length) => Math.round(toStylePixels(length)));
  tip.style.translate = `${left}px ${top}px`;
}
