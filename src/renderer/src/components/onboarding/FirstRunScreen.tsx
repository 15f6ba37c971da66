import type { ReactNode } from 'react';

import { classNames } from '../../lib/class-names';

interface FirstRunScreenProps {
  /** At the top right. */
  corner?: ReactNode;
  /** Aligns content that changes its height to the top, or its heading would jump; other content is centred. */
  isTall?: boolean;
  children: ReactNode;
}

/** The layout of the onboarding screens, the choice of a vault included. */
export function FirstRunScreen({ corner, isTall = false, children }: FirstRunScreenProps) {
  return (
    <main className="relative flex h-full flex-col overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="pointer-events-none fixed inset-0 bg-[radial-gradient(60rem_30rem_at_50%_-8rem,color-mix(in_oklab,var(--color-primary)_12%,transparent),transparent)]" />
      <div className="drag-region relative flex h-9 shrink-0 items-center justify-end px-2 pt-2">
        {corner}
      </div>
      <div
        className={classNames(
          'relative mx-auto w-full max-w-2xl animate-rise-in px-6 pb-8',
          isTall ? 'pt-[max(1rem,calc(var(--window-height)/2-20rem))]' : 'my-auto',
        )}
      >
        {children}
      </div>
    </main>
  );
}
