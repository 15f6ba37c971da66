export const MIN_SCALE = 0.5;
export const MAX_SCALE = 3;
export const SCALE_STEP = 0.2;

/** Zooms one step in or out. Rounds to two decimals, so that rounding errors do not add up. */
export const zoomBy = (scale: number, step: number): number =>
  Math.min(MAX_SCALE, Math.max(MIN_SCALE, Number((scale + step).toFixed(2))));
