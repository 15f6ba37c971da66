/*
 * Draws the mascot as a pile of SVG layers: shadow, book with its glow and gem, and one layer for
 * each star. The layers share one coordinate system of 200 by 200 units, so a point has the same
 * coordinates in all of them. Class names mark the moving layers for the stylesheet, and colours
 * come from theme variables, so a change of theme needs no other drawing.
 */
import type { ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';

/**
 * Centres of the stars in viewBox units. Half of a coordinate is its percentage of the 200 units:
 * [58, 44] gives the origin "29% 22%", so the star turns or scales about its own centre at
 * whatever size the mascot is shown. The x values also serve as React keys and must differ.
 */
const STARS = [
  [58, 44],
  [100, 22],
  [143, 40],
] as const;

/**
 * Animated mascot: an open book in the colours of the theme. Each moving part is an SVG of its own, so that the GPU
 * can animate it without a repaint of the window.
 */
export const MascotBook = ({ className }: { className?: string }) => (
  <div className={classNames('decoration mascot', className)} aria-hidden>
    <Layer>
      <ellipse cx="100" cy="172" rx="66" ry="8" fill="var(--color-border)" />
    </Layer>
    <Layer className="mascot-book">
      <radialGradient id="mascot-glow">
        <stop stopColor="var(--color-primary)" stopOpacity="0.5" />
        <stop offset="1" stopColor="var(--color-primary)" stopOpacity="0" />
      </radialGradient>
      <path
        d="M100 88C82 74 52 70 24 76V154C52 148 82 152 100 164C118 152 148 148 176 154V76C148 70 118 74 100 88Z"
        fill="var(--color-primary)"
      />
      <g fill="var(--color-card)" stroke="var(--color-border)" strokeWidth="1.5">
        <path d="M100 84C84 68 58 64 33 69V145C58 140 84 144 100 158Z" />
        <path d="M100 84C116 68 142 64 167 69V145C142 140 116 144 100 158Z" />
      </g>
      <g stroke="var(--color-border-strong)" strokeWidth="5" strokeLinecap="round" fill="none">
        <path d="M46 87C60 86 74 89 86 96M46 104C60 103 74 106 86 113M46 121C55 120 64 122 72 125" />
        <path d="M154 87C140 86 126 89 114 96M154 104C140 103 126 106 114 113M154 121C145 120 136 122 128 125" />
      </g>
      <path d="M100 84V158" stroke="var(--color-primary)" strokeWidth="4" strokeLinecap="round" />
      <circle cx="100" cy="56" r="26" fill="url(#mascot-glow)" />
      <path d="M100 42L110 56L100 70L90 56Z" fill="var(--color-primary)" />
      <path d="M100 42L110 56H90Z" fill="var(--color-background)" opacity="0.35" />
    </Layer>
    {STARS.map(([x, y]) => (
      <Layer key={x} className="mascot-star" origin={`${x / 2}% ${y / 2}%`}>
        <path
          d="M0-8Q1.2-1.2 8 0Q1.2 1.2 0 8Q-1.2 1.2-8 0Q-1.2-1.2 0-8Z"
          transform={`translate(${x} ${y})`}
          fill="var(--color-primary)"
        />
      </Layer>
    ))}
  </div>
);

interface LayerProps {
  className?: string;
  /** Transform origin of the animation. */
  origin?: string;
  children: ReactNode;
}

/**
 * Without an origin, React leaves the style property out and the stylesheet or the browser's
 * default decides. The viewBox must stay the same for all layers, or the percentages of the stars
 * no longer meet their centres.
 */
const Layer = ({ className, origin, children }: LayerProps) => (
  <svg viewBox="0 0 200 200" className={className} style={{ transformOrigin: origin }}>
    {children}
  </svg>
);
