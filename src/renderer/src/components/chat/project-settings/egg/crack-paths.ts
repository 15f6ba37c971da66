export interface Point {
  x: number;
  y: number;
}

/** The main crack and five branches. */
export const MAX_CRACK_LEVEL = 6;
const CRACK_SEED = 24301;

/** Seeded random number generator (mulberry32) for numbers in [0, 1): the same seed gives the same sequence. */
export function makeRng(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A zigzag that runs down the shell. */
export function genCrack(rng: () => number, sx: number, sy: number, segs: number, step: number): Point[] {
  const path = [{ x: sx, y: sy }];
  let [x, y] = [sx, sy];
  for (let segment = 0; segment < segs; segment++) {
    x += (rng() - 0.5) * step * 1.7;
    y += step * (0.55 + 0.5 * rng());
    path.push({ x, y });
  }
  return path;
}

/**
 * The crack lines for a number of evolutions, on a texture of 512 by 512 pixels. Deterministic: the same count always
 * gives the same cracks, and a higher one only adds to them.
 */
export function generateCrackPaths(crackCount: number): Point[][] {
  const level = Math.min(Math.max(Math.floor(crackCount), 0), MAX_CRACK_LEVEL);
  if (level === 0) return [];
  const rng = makeRng(CRACK_SEED);
  const main = genCrack(rng, 256 + 60 * (rng() - 0.5), 150, 8, 38);
  const branches = main.slice(2, 1 + level).map(({ x, y }) => genCrack(rng, x, y, 4, 26));
  return [main, ...branches];
}

export function strokeCrackPaths(
  ctx: CanvasRenderingContext2D,
  paths: Point[][],
  strokeStyle: string,
  lineWidth: number,
  shadow?: { color: string; blur: number },
): void {
  ctx.save();
  Object.assign(ctx, { strokeStyle, lineWidth, lineCap: 'round', lineJoin: 'round' });
  if (shadow) Object.assign(ctx, { shadowColor: shadow.color, shadowBlur: shadow.blur });
  for (const path of paths) {
    if (path.length < 2) continue;
    ctx.beginPath();
    for (const { x, y } of path) ctx.lineTo(x, y);
    ctx.stroke();
  }
  ctx.restore();
}
