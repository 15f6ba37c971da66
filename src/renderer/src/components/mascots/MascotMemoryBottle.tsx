/*
 * Draws its picture on the canvas of MascotFigure in layers: a glowing disc, the half-transparent
 * glass, the network on top of it, and then the stopper. The disc stands outside the group that
 * holds the flask, so a motion of that group leaves the glow where it is. Two gradients are
 * defined next to the shapes that use them and are referred to by generated ids.
 */
import { useId } from 'react';

import { MascotFigure } from './MascotFigure';

/** A glass flask that holds a small network. */
export function MascotMemoryBottle({ className }: { className?: string }) {
  // Names the gradient of the disc behind the flask. It is generated because url(#…) searches the
  // whole page, where a second mascot may stand.
  const glow = useId();
  // Names the gradient of the glass, which goes from 92% to 80% opacity, so a little of the glow
  // shows through.
  const glass = useId();
  // The corners of the dashed links are the centres of the four dots, for example 78 116 and 126
  // 138, so a dot and its link must be moved together. The dots share their classes with the
  // sparks above the cap: a change to bottle-spark-second reaches two dots and one spark.
  return (
    <MascotFigure className={className}>
      <linearGradient id={glow} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="var(--color-primary)" />
        <stop offset="1" stopColor="var(--color-primary)" stopOpacity="0.15" />
      </linearGradient>
      <circle cx="100" cy="118" r="62" fill={`url(#${glow})`} className="bottle-glow" />

      <g className="bottle">
        <linearGradient id={glass} x1="0" y1="0" x2="1" y2="1">
          <stop stopColor="var(--color-background)" stopOpacity="0.92" />
          <stop offset="1" stopColor="var(--color-border)" stopOpacity="0.8" />
        </linearGradient>
        <path
          d="M84 62H116V84C136 91 150 108 150 129C150 157 128 176 100 176C72 176 50 157 50 129C50 108 64 91 84 84Z"
          fill={`url(#${glass})`}
          stroke="var(--color-muted-foreground)"
          strokeWidth="3.5"
          strokeLinejoin="round"
        />
        <g
          className="bottle-links"
          fill="none"
          stroke="var(--color-primary)"
          strokeWidth="3"
          strokeDasharray="5 5"
        >
          <path d="M78 116L112 106L126 138L92 152Z" />
          <path d="M78 116L126 138" opacity="0.5" />
        </g>
        <g fill="var(--color-primary)">
          <circle cx="78" cy="116" r="7" className="bottle-spark" />
          <circle cx="112" cy="106" r="6" className="bottle-spark-second" />
          <circle cx="126" cy="138" r="7.5" className="bottle-spark-third" />
          <circle cx="92" cy="152" r="6" className="bottle-spark-second" />
        </g>
        <path
          d="M62 122C63 111 69 103 77 98M61 136C62 141 63 144 65 147"
          className="mascot-glint"
          strokeWidth="5"
        />

        {/* The stopper: collar, then cap */}
        <rect
          x="78"
          y="54"
          width="44"
          height="12"
          rx="5"
          fill="var(--color-card)"
          stroke="var(--color-muted-foreground)"
          strokeWidth="3.5"
        />
        <path
          d="M87 54V44A6 6 0 0 1 93 38H107A6 6 0 0 1 113 44V54Z"
          fill="var(--color-muted)"
          stroke="var(--color-muted-foreground)"
          strokeWidth="3.5"
          strokeLinejoin="round"
        />
        <g fill="var(--color-primary)">
          <circle cx="84" cy="25" r="3.5" className="bottle-spark" />
          <circle cx="103" cy="15" r="4.5" className="bottle-spark-second" />
          <circle cx="120" cy="28" r="3" className="bottle-spark-third" />
        </g>
      </g>
    </MascotFigure>
  );
}
