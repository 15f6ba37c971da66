import { Activity, type ReactNode, useState } from 'react';

interface FoldingBodyProps {
  isOpen: boolean;
  children: ReactNode;
}

/**
 * Body of a collapsible. It stays mounted while collapsed, so that its content keeps its state. Until it is opened
 * for the first time it is rendered at low priority (hidden Activity) and costs no layout.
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
