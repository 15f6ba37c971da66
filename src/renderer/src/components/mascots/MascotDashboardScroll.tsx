/*
 * Draws its picture as inline SVG on the canvas of MascotFigure, with fixed coordinates and theme
 * colours taken from CSS variables. Later shapes cover earlier ones, so the order of the elements
 * matters: shadow and sheet, charts, scan band, and the roller last. The class names on the bars,
 * the line and the band are where the stylesheet takes hold.
 */
import { useId } from 'react';

import { MascotFigure } from './MascotFigure';

/** A chart sheet unrolled from a roller. */
export function MascotDashboardScroll({ className }: { className?: string }) {
  // Ids in inline SVG count for the whole page, so a fixed one could clash when the mascot is
  // shown twice. This one names the gradient of the scan band, which is clear at both edges and
  // 30% opaque in the middle.
  const scan = useId();
  // Names the clip path that keeps the scan band within x 42 to 158 and y 46 to 150. It is applied
  // to the group around the band, so that the clip stays still if the band itself is moved.
  const sheet = useId();
  // The roller spans x 24 to 44 and so hides the sheet's straight left edge at x 34.
  // pathLength="1" lets dashes on the line chart be given as fractions of its length, whatever its
  // real length is.
  return (
    <MascotFigure className={className}>
      <ellipse cx="102" cy="177" rx="72" ry="7" className="mascot-shadow" />
      <path
        d="M34 44H162A10 10 0 0 1 172 54V142A10 10 0 0 1 162 152H34Z"
        fill="var(--color-card)"
        stroke="var(--color-border-strong)"
        strokeWidth="3"
      />

      {/* The bar chart */}
      <g fill="var(--color-border-strong)">
        <rect x="58" y="124" width="11" height="10" rx="2" className="scroll-bar" />
        <rect
          x="75"
          y="124"
          width="11"
          height="10"
          rx="2"
          fill="var(--color-primary)"
          className="scroll-bar-middle"
        />
        <rect x="92" y="124" width="11" height="10" rx="2" className="scroll-bar-right" />
      </g>
      <path d="M54 139H107" className="mascot-line" stroke="var(--color-border-strong)" strokeWidth="2.5" />
      {/* Two joined dots */}
      <path d="M124 134L146 118" stroke="var(--color-muted-foreground)" strokeWidth="2" opacity="0.6" />
      <circle cx="124" cy="134" r="4.5" fill="var(--color-muted-foreground)" />
      <circle cx="146" cy="118" r="4.5" fill="var(--color-primary)" />

      {/* The line chart */}
      <path
        d="M58 92L82 70L108 82L146 58"
        pathLength="1"
        className="mascot-line scroll-line"
        stroke="var(--color-primary)"
        strokeWidth="5"
      />
      <g fill="var(--color-card)" stroke="var(--color-primary)" strokeWidth="3">
        <circle cx="82" cy="70" r="5" />
        <circle cx="108" cy="82" r="5" />
      </g>

      <linearGradient id={scan} x1="0" y1="0" x2="0" y2="1">
        <stop stopColor="var(--color-primary)" stopOpacity="0" />
        <stop offset="0.5" stopColor="var(--color-primary)" stopOpacity="0.3" />
        <stop offset="1" stopColor="var(--color-primary)" stopOpacity="0" />
      </linearGradient>
      <clipPath id={sheet}>
        <path d="M42 46H158V150H42Z" />
      </clipPath>
      <g clipPath={`url(#${sheet})`}>
        <rect x="42" y="64" width="116" height="22" fill={`url(#${scan})`} className="scroll-scan" />
      </g>

      {/* The rolled-up edge, then the roller with its knobs */}
      <rect
        x="158"
        y="40"
        width="16"
        height="116"
        rx="8"
        fill="var(--color-muted)"
        stroke="var(--color-border-strong)"
        strokeWidth="3"
      />
      <circle cx="34" cy="29" r="8" fill="var(--color-primary)" />
      <circle cx="34" cy="167" r="8" fill="var(--color-primary)" />
      <rect
        x="24"
        y="34"
        width="20"
        height="128"
        rx="7"
        fill="var(--color-muted)"
        stroke="var(--color-muted-foreground)"
        strokeWidth="3"
      />
      <path d="M31 46V150" className="mascot-glint" strokeWidth="4" />
    </MascotFigure>
  );
}
