import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

interface PieceProps {
  title: string;
  /** The file that it is imported from, in `components`. */
  source: string;
  /** Takes the whole width. */
  wide?: boolean;
  children: ReactNode;
}

/** One piece of the UI kit, live, with the name under which a developer finds it. */
export const Piece = ({ title, source, wide = false, children }: PieceProps) => (
  <section
    aria-label={title}
    className={classNames('ui-card flex min-w-0 flex-col', wide && 'md:col-span-2')}
  >
    <header className="flex flex-wrap items-baseline justify-between gap-x-3 border-b px-4 py-2">
      <h3 className="text-sm font-semibold">{title}</h3>
      <code className="font-mono text-2xs text-faint">{source}</code>
    </header>
    <div className="decoration flex flex-1 flex-wrap content-center items-center gap-3 p-4">{children}</div>
  </section>
);
