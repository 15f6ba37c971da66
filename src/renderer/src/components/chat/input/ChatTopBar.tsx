import type { ReactNode } from 'react';

import { classNames } from '../../../lib/class-names';

const isWindows = navigator.userAgent.includes('Windows');

interface ChatTopBarProps {
  /** The project indicator; absent while there is no conversation. */
  project?: ReactNode;
  deliverables?: ReactNode;
  /** Shown below the bar. */
  notice?: ReactNode;
  /** A preview is open at the right: the window buttons overlap the preview, not this bar. */
  hasRightPanel?: boolean;
}

/** Top bar of the chat. A drag region that moves the window; the controls in it stay clickable. */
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
