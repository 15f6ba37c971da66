import type { ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';

const isWindows = navigator.userAgent.includes('Windows');

interface ChatTopBarProps {
  /** What the conversation belongs to; absent while there is none. */
  project?: ReactNode;
  deliverables?: ReactNode;
  /** Stands below the strip, for as long as it has something to say. */
  notice?: ReactNode;
  /** A preview is open at the right, and the buttons of the window lie over that. */
  hasRightPanel?: boolean;
}

/** The top of the chat moves the window; the controls on it can be clicked. */
export function ChatTopBar({ project, deliverables, notice, hasRightPanel = false }: ChatTopBarProps) {
  return (
    <>
      <div
        className={classNames(
          'flex h-9 shrink-0 items-center gap-2 px-3 drag-region',
          isWindows && !hasRightPanel && 'pr-35',
        )}
      >
        {project}
        <div className="ml-auto">{deliverables}</div>
      </div>
      {notice}
    </>
  );
}
