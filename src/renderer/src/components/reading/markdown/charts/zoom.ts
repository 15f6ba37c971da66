export const MIN_SCALE = 0.5;
export const MAX_SCALE = 3;
export const SCALE_STEP = 0.2;

/** One step in or out, to two places, so that many steps do not add up their errors. */
export const zoomBy = (scale: number, step: number): number =>
  Math.min(MAX_SCALE, Math.max(MIN_SCALE, Number((scale + step).toFixed(2))));
