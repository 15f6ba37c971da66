import type { ReactNode } from 'react';

interface ChatTopBarProps {
  /** The project indicator; absent while there is no conversation. */
  project?: ReactNode;
  deliverables?: ReactNode;
  /** Shown below the bar. */
  notice?: ReactNode;
}

/** Top bar of the chat. A drag region that moves the window; the controls in it stay clickable. */
export function ChatTopBar({ project, deliverables, notice }: ChatTopBarProps) {
  return (
    <>
      <div className="flex h-9 shrink-0 items-center gap-2 px-3 drag-region">
        {project}
        <div className="ml-auto">{deliverables}</div>
      </div>
      {notice}
    </>
  );
}
