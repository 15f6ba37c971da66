import { Activity, type ReactNode, useState } from 'react';

interface FoldingBodyProps {
  isOpen: boolean;
  children: ReactNode;
}

/**
 * What unfolds under a head line. It is there while it is folded as well, so that nothing in it is forgotten; until it is
 * opened for the first time it waits for an idle moment to be drawn, and costs no layout.
 */
export function FoldingBody({ isOpen, children }: FoldingBodyProps) {
  const [wasOpened, setWasOpened] = useState(isOpen);
  if (isOpen && !wasOpened) setWasOpened(true);
  return (
    <div className="folding-body" data-open={isOpen || undefined}>
      <div>
        <Activity mode={wasOpened ? 'visible' : 'hidden'}>{children}</Activity>
      </div>
    </div>
  );
}
