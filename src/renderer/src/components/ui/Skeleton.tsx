import type { ComponentProps } from 'react';

import { classNames } from '../../lib/class-names';

/** A loading placeholder: a pulsing block. */
export function Skeleton({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('ui-skeleton', className)} aria-hidden {...rest} />;
}

/** The navigation rail while the window loads: the squares stand where its icons will appear. */
export function SidebarSkeleton() {
  return (
    <div className="flex flex-col gap-0.5 py-2 pl-2">
      <img src="/icon.svg" alt="" className="mb-3 ml-2 size-5" />
      {[1, 2, 3, 4, 5, 6].map((button) => (
        <Skeleton key={button} className="m-1.5 size-6" />
      ))}
    </div>
  );
}

/** The chat area while the window loads: two answers and a question between them. */
export function ChatSkeleton() {
  return (
    <div className="mx-auto flex h-full w-full max-w-3xl flex-col justify-end gap-8 overflow-hidden p-6">
      <MessageSkeleton lines={['w-3/4', 'w-1/2']} />
      <MessageSkeleton lines={['w-full', 'w-2/3']} outgoing />
      <MessageSkeleton lines={['w-full', 'w-5/6', 'w-3/4']} />
    </div>
  );
}

/**
 * What the window shows until its settings are read. index.html holds the same markup, so that it stands there before
 * any script has run.
 */
export function LoadingScreen() {
  return (
    <div className="loading-screen flex h-full">
      <div className="w-13 shrink-0 border-r bg-rail">
        <SidebarSkeleton />
      </div>
      <div className="min-w-0 flex-1">
        <ChatSkeleton />
      </div>
    </div>
  );
}

function MessageSkeleton({ lines, outgoing = false }: { lines: string[]; outgoing?: boolean }) {
  return (
    <div className={classNames('flex gap-3', outgoing && 'flex-row-reverse')}>
      <Skeleton className="size-8 shrink-0 rounded-full" />
      <div className={classNames('flex w-2/3 flex-col gap-2.5 pt-1', outgoing && 'items-end')}>
        {lines.map((width) => (
          <Skeleton key={width} className={classNames('h-3.5 rounded-xs', width)} />
        ))}
      </div>
    </div>
  );
}
