/*
 * Draws its picture on the canvas of MascotFigure by stacking shapes from back to front: rim, rear
 * sheet, front sheet, front wall. The sheets seem to stand inside the tray because the wall is
 * painted after them, so the order must be kept. Each sheet is a group with a class of its own, so
 * that its paper and its lines move as one, and the outer group holds everything except the
 * shadow.
 */
import { useId } from 'react';

import { MascotFigure } from './MascotFigure';

/** An inbox tray that receives two sheets of paper. */
export function MascotInboxTray({ className }: { className?: string }) {
  // The gradient of the front wall is found by this id across the whole page, so each instance
  // needs its own.
  const front = useId();
  // The front sheet reaches from y 48 to 140, while the wall begins at y 124 on both sides and
  // dips to 141 in the middle. The sheet's lower left corner is thus covered, and its paper stays
  // in view in the dip.
  return (
    <MascotFigure className={className}>
      <ellipse cx="100" cy="181" rx="58" ry="7" className="mascot-shadow" />
      <g className="tray">
        <linearGradient id={front} x1="0" y1="0" x2="0" y2="1">
          <stop stopColor="var(--color-border)" />
          <stop offset="1" stopColor="var(--color-muted)" />
        </linearGradient>
        {/* The back rim */}
        <path
          d="M47 100H153L168 132H32Z"
          fill="var(--color-border)"
          stroke="var(--color-muted-foreground)"
          strokeWidth="3"
          strokeLinejoin="round"
        />
        <g className="tray-sheet-rear">
          <rect x="84" y="36" width="64" height="92" rx="7" className="mascot-card" />
          <circle cx="97" cy="51" r="4.5" fill="var(--color-primary)" />
          <path
            d="M108 51H135M95 66H136M95 79H128M95 92H133"
            className="mascot-line"
            stroke="var(--color-primary)"
            opacity="0.75"
          />
        </g>
        <g className="tray-sheet-front">
          <rect x="52" y="48" width="64" height="92" rx="7" className="mascot-card" />
          <path
            d="M64 64H90M64 77H104M64 90H98M64 103H102"
            className="mascot-line"
            stroke="var(--color-muted-foreground)"
            opacity="0.6"
          />
        </g>
        <path
          d="M38 124H68C74 124 76 127 78 131C81 138 86 141 93 141H107C114 141 119 138 122 131C124 127 126 124 132 124H162
             C168 124 172 128 171 134L167 158C166 165 161 169 154 169H46C39 169 34 165 33 158L29 134C28 128 32 124 38 124Z"
          fill={`url(#${front})`}
          stroke="var(--color-muted-foreground)"
          strokeWidth="3"
          strokeLinejoin="round"
        />
        <path
          d="M100 148V160M94.5 155L100 160.5L105.5 155"
          className="mascot-line"
          stroke="var(--color-primary)"
        />
      </g>
    </MascotFigure>
  );
}
