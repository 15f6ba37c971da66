/*
 * Draws its picture on the canvas of MascotFigure: a dashed disc, the gear, three cartridges and
 * the shelf in front of them. Cartridge supplies the frame and takes its face as children, while
 * Light supplies the lamps on it. All of them use the coordinates of the whole canvas.
 */
import { useId, type ReactNode } from 'react';

import { MascotFigure } from './MascotFigure';

/**
 * In degrees, 45 apart, which fills the turn evenly. Each angle is also the React key of its
 * tooth, so none may occur twice.
 */
const TOOTH_ANGLES = [0, 45, 90, 135, 180, 225, 270, 315];

/** Three skill cartridges on a shelf, with a gear turning behind them. */
export function MascotSkillsRack({ className }: { className?: string }) {
  // Generated, because the gradient of the disc is looked up by id in the whole page.
  const glow = useId();
  // The one tooth is drawn at the top of the gear, its foot at y 30, which is the centre 74 less
  // the radius 44. Rotating it about 100 74 puts it in place: at 90 degrees its tip goes from y 19
  // above the centre to x 155 on the right.
  return (
    <MascotFigure className={className}>
      <linearGradient id={glow} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="var(--color-primary)" stopOpacity="0.22" />
        <stop offset="0.85" stopColor="var(--color-primary)" stopOpacity="0" />
      </linearGradient>
      <circle
        cx="100"
        cy="98"
        r="86"
        fill={`url(#${glow})`}
        stroke="var(--color-border)"
        strokeWidth="2"
        strokeDasharray="5 7"
        strokeLinecap="round"
      />
      <g className="rack-gear" stroke="var(--color-muted-foreground)" fill="none" opacity="0.5">
        <circle cx="100" cy="74" r="44" strokeWidth="4" />
        <circle cx="100" cy="74" r="11" strokeWidth="4" />
        {TOOTH_ANGLES.map((angle) => (
          <path
            key={angle}
            d="M91 30L94 19H106L109 30"
            strokeWidth="4"
            strokeLinejoin="round"
            transform={`rotate(${angle} 100 74)`}
          />
        ))}
      </g>

      <Cartridge x={30} y={84} height={76}>
        <path
          d="M42 100H62M42 111H58M42 122H62"
          className="mascot-line"
          stroke="var(--color-muted-foreground)"
          opacity="0.6"
        />
        <Light x={52} y={145} className="rack-light" />
      </Cartridge>
      <Cartridge x={78} y={60} height={100} primary>
        <path
          d="M90 76L97 83L90 90M110 76L103 83L110 90"
          className="mascot-line"
          stroke="var(--color-primary)"
        />
        <path
          d="M90 103H110M90 114H106"
          className="mascot-line"
          stroke="var(--color-muted-foreground)"
          opacity="0.6"
        />
        <path
          d="M90 125H110"
          className="mascot-line"
          stroke="var(--color-muted-foreground)"
          strokeDasharray="3 7"
          opacity="0.6"
        />
        <Light x={93} y={145} className="rack-light-middle" />
        <Light x={107} y={145} className="rack-light-middle" />
      </Cartridge>
      <Cartridge x={126} y={76} height={84}>
        <path d="M137 110L144 101L150 106L159 93" className="mascot-line" stroke="var(--color-primary)" />
        <path d="M138 123H158" className="mascot-line" stroke="var(--color-muted-foreground)" opacity="0.6" />
        <Light x={148} y={145} className="rack-light-right" />
      </Cartridge>

      <path
        d="M24 160V174M176 160V174"
        stroke="var(--color-muted-foreground)"
        strokeWidth="6"
        strokeLinecap="round"
      />
      <rect x="18" y="159" width="164" height="8" rx="4" fill="var(--color-muted-foreground)" />
    </MascotFigure>
  );
}

/**
 * Position and size apply to the frame alone. The children are not shifted by x and y, so whoever
 * moves a cartridge must also change the coordinates of what is drawn on it.
 */
interface CartridgeProps {
  x: number;
  y: number;
  /**
   * Measured downwards from y. The three cartridges end at the same y of 160 (84 + 76, 60 + 100,
   * 76 + 84), one unit below the top of the shelf, which is painted later and covers their lower
   * edge.
   */
  height: number;
  /**
   * Changes nothing but the colour of the border.
   */
  primary?: boolean;
  children: ReactNode;
}

/**
 * A constant may stand below the component that uses it, because it is not read until that
 * component renders, after the module has been evaluated.
 */
const Cartridge = ({ x, y, height, primary = false, children }: CartridgeProps) => (
  <g>
    <rect
      x={x}
      y={y}
      width="44"
      height={height}
      rx="8"
      fill="var(--color-card)"
      stroke={primary ? 'var(--color-primary)' : 'var(--color-border-strong)'}
      strokeWidth="3"
    />
    {children}
  </g>
);

/** An indicator light: its lit face fades in and out over the dark one. */
const Light = ({ x, y, className }: { x: number; y: number; className: string }) => (
  <>
    <circle cx={x} cy={y} r="4.5" fill="var(--color-border-strong)" opacity="0.6" />
    <circle cx={x} cy={y} r="4.5" fill="var(--color-primary)" className={className} />
  </>
);
