/*
 * Draws the egg in its nest as plain SVG, without animation. Twigs are computed once when the
 * module loads, cracks on every render from `crackCount`. Later elements cover earlier ones, so
 * the order is fixed: rear twigs, shell, cracks, front twigs.
 */
import { generateCrackPaths, makeRng } from './crack-paths';
import type { EggState } from './egg-scene';

interface StillEggProps {
  state: EggState;
  crackCount: number;
}

const BARK = ['#472b10', '#5e3b1c', '#784e27', '#8a6037', '#9e7247', '#576433', '#d39f4e', '#e7c07e'];

/** Strokes around an oval, computed once. The first 50 lie behind the egg. */
const TWIGS = ((rng) =>
  Array.from({ length: 130 }, (_, index) => {
    // All values come from one seeded sequence, so adding, removing or reordering a `rng()` call
    // changes this twig and those after it.
    const isBehind = index < 50;
    // SVG's y axis points down, so -π/2 is the upper, rear rim of the nest and +π/2 the front one.
    // Twigs are centred up to 1.25 radians to either side.
    const middle = (isBehind ? -0.5 : 0.5) * Math.PI + (rng() - 0.5) * 2.5;
    const [span, lean] = [0.3 + 0.5 * rng(), 8 * (rng() - 0.5)];
    const [width, height] = [68 + 16 * (rng() - 0.5), 17 + 15 * (rng() - 0.5)];
    // With `middle` π/2, `span` 0.5, `width` 68, `height` 17 and no lean, step 0 gives 170,181.0
    // in effect and step 1 gives 137.4,178.9.
    const points = [-1, -0.5, 0, 0.5, 1].map((step) => {
      const angle = middle + span * step;
      const x = 170 + width * Math.cos(angle);
      return `${x.toFixed(1)},${(164 + height * Math.sin(angle) + lean * step).toFixed(1)}`;
    });
    const color = BARK[Math.floor(rng() * BARK.length)];
    return { isBehind, points: points.join(' '), color, strokeWidth: 1 + 1.8 * rng() };
  }))(makeRng(7));

/** Static SVG of the egg, the fallback for machines without WebGL. */
export function StillEgg({ state, crackCount }: StillEggProps) {
  const isAlive = state === 'incubating';
  // Scales the 512-pixel texture to a quarter and centres it on the egg: the point 256,150 becomes
  // 170,72.5. Counts above 6 add no more cracks.
  const cracks = generateCrackPaths(crackCount).map((path) =>
    path.map(({ x, y }) => `${170 + (x - 256) * 0.25},${35 + y * 0.25}`).join(' '),
  );
  return (
    <svg viewBox="0 0 340 220" className="size-full" fill="none" strokeLinecap="round" strokeLinejoin="round">
      <defs>
        <radialGradient id="egg-shell" cx="0.36" cy="0.3" r="0.8">
          <stop stopColor={isAlive ? 'color-mix(in srgb, var(--color-primary) 25%, #fff)' : '#9aa3b0'} />
          <stop offset="0.5" stopColor={isAlive ? 'var(--color-primary)' : '#5d6776'} />
          <stop
            offset="1"
            stopColor={isAlive ? 'color-mix(in srgb, var(--color-primary) 45%, #000)' : '#323a46'}
          />
        </radialGradient>
        <pattern id="egg-scales" width="12" height="12" patternUnits="userSpaceOnUse">
          <path d="M0 0a6 6 0 0 0 12 0M-6 6a6 6 0 0 0 12 0M6 6a6 6 0 0 0 12 0" stroke="#000" opacity="0.16" />
        </pattern>
      </defs>
      <ellipse cx="170" cy="162" rx="66" ry="14" fill="#2a1705" />
      <Twigs isBehind />
      {['url(#egg-shell)', 'url(#egg-scales)'].map((fill) => (
        <path key={fill} d="M170 34c28 0 52 46 52 82s-24 60-52 60-52-24-52-60 24-82 52-82z" fill={fill} />
      ))}
      {cracks.map((points) => (
        <polyline key={points} points={points} strokeWidth="2" stroke={isAlive ? '#fff' : '#1d222a'} />
      ))}
      <Twigs isBehind={false} />
    </svg>
  );
}

function Twigs({ isBehind }: { isBehind: boolean }) {
  return TWIGS.filter((twig) => twig.isBehind === isBehind).map(({ points, color, strokeWidth }) => (
    <polyline key={points} points={points} stroke={color} strokeWidth={strokeWidth} />
  ));
}
