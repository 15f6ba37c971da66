import type { ReactNode } from 'react';

interface FirstRunScreenProps {
  /** At the top right. */
  corner?: ReactNode;
  children: ReactNode;
}

/** The frame of what a new user sees before there is anything to work with. */
export function FirstRunScreen({ corner, children }: FirstRunScreenProps) {
  return (
    <main className="relative flex h-full flex-col overflow-y-auto">
      <div className="pointer-events-none fixed inset-0 bg-[radial-gradient(60rem_30rem_at_50%_-8rem,color-mix(in_oklab,var(--color-primary)_14%,transparent),transparent)]" />
      <div className="drag-region relative flex h-9 shrink-0 items-center justify-end px-2 pt-2">
        {corner}
      </div>
      <div className="relative m-auto w-full max-w-2xl animate-rise-in px-6 py-8">{children}</div>
    </main>
  );
}
