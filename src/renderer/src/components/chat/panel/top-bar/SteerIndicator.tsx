/*
 * Shows from which entry the conversation goes on, and hides the notice after five seconds.
 * Dismissal goes by object identity: the timer puts the payload into the state, which hides it
 * now, and into the module variable, which hides it after a remount. A new payload object is shown
 * even if its fields are the same.
 */
import { CircleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';

import type { QueueUpdatePayload } from '../../../../../../shared/types/stream-events';
import { useText } from '../../../../lib/language';

const TEXT = {
  en: { branched: 'Branched off at entry', next: '(your next message goes on from there)' },
  zh: { branched: '已分支到条目', next: '（发送下条消息将从此分支继续）' },
};

const SHOWN_MS = 5000;

/**
 * Module-level state, because switching the conversation remounts the top bar, which would show the old notice again.
 */
let lastDismissed: QueueUpdatePayload | null = null;

/** Temporary notice about a branch: the entry from which the conversation continues. */
export function SteerIndicator({ currentSteer }: { currentSteer: QueueUpdatePayload | null }) {
  const text = useText(TEXT);
  const [dismissed, setDismissed] = useState(lastDismissed);
  // A new payload clears the old timer and gets its full time. Unmounting earlier also clears it,
  // so nothing is recorded and the notice returns on the next mount.
  useEffect(() => {
    const timer = setTimeout(() => {
      lastDismissed = currentSteer;
      setDismissed(currentSteer);
    }, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [currentSteer]);

  if (!currentSteer || currentSteer === dismissed) return null;
  const { entryId, reason } = currentSteer;
  return (
    <div
      role="status"
      className="mx-3 flex shrink-0 animate-rise-in flex-wrap items-center gap-x-1.5 rounded-md bg-info/10 px-3 py-1.5 text-sm text-info"
    >
      <CircleAlert className="size-4 shrink-0" />
      <span>
        {text.branched} <code className="font-mono">{entryId}</code>
        {reason && (
          <>
            {' - '}
            <em>{reason}</em>
          </>
        )}
      </span>
      <span className="text-xs text-muted-foreground">{text.next}</span>
    </div>
  );
}
