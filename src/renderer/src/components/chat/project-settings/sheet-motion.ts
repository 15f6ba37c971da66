/*
 * Animations of the sheet. They also run with prefers-reduced-motion, because they show where a skill went. The
 * easing curves are the usual polynomials; a cubic one is a Bézier curve with its handles at thirds.
 */
const OUT_QUAD = 'cubic-bezier(0.333, 0.667, 0.667, 1)';
const IN_QUAD = 'cubic-bezier(0.333, 0, 0.667, 0.333)';
const OUT_CUBIC = 'cubic-bezier(0.333, 1, 0.667, 1)';
const IN_CUBIC = 'cubic-bezier(0.333, 0, 0.667, 0)';
/** Easing that overshoots the target and comes back. */
export const outBack = (overshoot: number) => `cubic-bezier(0.333, ${(overshoot + 3) / 3}, 0.667, 1)`;

export function playOpening(veil: HTMLElement, modal: HTMLElement): void {
  veil.animate({ opacity: [0, 1] }, { duration: 350, easing: OUT_QUAD });
  const from = 'perspective(1000px) translateY(35px) rotateX(-14deg) scale(0.84)';
  const to = 'perspective(1000px) translateY(0) rotateX(0) scale(1)';
  modal.animate({ transform: [from, to] }, { duration: 500, easing: outBack(1.4) });
  modal.animate({ opacity: [0, 1] }, { duration: 500, easing: OUT_QUAD });
}

/** Resolves when the sheet is invisible. */
export async function playClosing(veil: HTMLElement, modal: HTMLElement): Promise<void> {
  const timing = { duration: 220, easing: IN_CUBIC, fill: 'forwards' } as const;
  modal.animate({ opacity: 0, transform: 'translateY(25px) scale(0.86)' }, timing);
  await veil.animate({ opacity: 0 }, { ...timing, easing: OUT_QUAD }).finished;
}

export function shake(modal: HTMLElement): void {
  for (const animation of modal.getAnimations()) animation.cancel();
  const places = ['0 0', '-5px 3px', '4px -4px', '-3px 2px', '2px -2px', '-1px 1px', '0 0'];
  modal.animate({ translate: places }, { duration: 240 });
}

/** Pulsing ring around a field, to draw attention to it. */
export function ringField(field: HTMLElement): void {
  const ring = document.createElement('div');
  ring.className = 'hatchery-prompt';
  field.append(ring);
  const keyframes = { transform: ['scale(0.94)', 'scale(1.06)'], opacity: [0.9, 0] };
  const play = ring.animate(keyframes, { duration: 500, iterations: 4, easing: OUT_CUBIC });
  play.addEventListener('finish', () => ring.remove());
}

/** Animates a spark from the centre of one element to that of another. Returns a function that cancels it. */
export function flySpark(space: HTMLElement, from: Element, to: Element, onLanded: () => void): () => void {
  const corner = space.getBoundingClientRect();
  const middleOf = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: left + width / 2 - corner.left, y: top + height / 2 - corner.top };
  };
  const [start, end] = [middleOf(from), middleOf(to)];
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const spark = document.createElement('div');
  spark.className = 'hatchery-spark';
  Object.assign(spark.style, { left: `${start.x}px`, top: `${start.y}px` });
  space.append(spark);
  const flight = spark.animate(
    [
      { transform: 'none', easing: OUT_QUAD },
      { transform: `translate(${dx / 2}px, ${dy - 50}px) scale(0.85)`, easing: IN_QUAD },
      { transform: `translate(${dx}px, ${dy}px) scale(0.7)` },
    ],
    { duration: 520 },
  );
  flight.addEventListener('finish', () => {
    spark.remove();
    onLanded();
  });
  return () => {
    flight.cancel();
    spark.remove();
  };
}
