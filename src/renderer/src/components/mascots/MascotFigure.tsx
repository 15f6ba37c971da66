import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

import './mascots.css';

/** The canvas of an empty-state mascot, 200 by 200 units. Its motions stand in mascots.css. */
export const MascotFigure = ({ className, children }: { className?: string; children: ReactNode }) => (
  <div className={classNames('decoration mascot-figure', className)} aria-hidden>
    <svg viewBox="0 0 200 200">{children}</svg>
  </div>
);
