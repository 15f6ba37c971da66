/*
 * Turns the chat status into one line: moving dots with a text while a sent message waits for its
 * answer, an alert after a failure, and nothing in other states.
 */
import { CircleAlert } from 'lucide-react';

import type { ChatStatus } from '../../../../../../shared/types/chat';
import { useText } from '../../../../lib/language';

const TEXT = {
  en: { aiPreparing: 'AI is preparing response...', error: 'Something went wrong, please try again' },
  zh: { aiPreparing: 'AI 正在准备回复...', error: '出错了，请重试' },
};

interface StatusIndicatorProps {
  status: ChatStatus;
  errorMessage?: string;
}

/** Says that an answer is being prepared, or that it failed. */
export function StatusIndicator({ status, errorMessage }: StatusIndicatorProps) {
  const text = useText(TEXT);
  if (status === 'submitted') {
    return (
      <p role="status" className="reading-inset flex items-center gap-2.5 py-2 text-sm text-muted-foreground">
        <span className="waiting-dots" aria-hidden>
          <i />
          <i />
          <i />
        </span>
        {text.aiPreparing}
      </p>
    );
  }
  // An errorMessage that is missing or empty gives way to the general text below, so the alert
  // does not appear without words.
  if (status !== 'error') return null;
  return (
    <p role="alert" className="reading-inset flex items-center gap-2 py-2 text-sm text-destructive">
      <CircleAlert />
      <span className="min-w-0 break-words">{errorMessage || text.error}</span>
    </p>
  );
}
