import { TriangleAlert } from 'lucide-react';

import { describeFailure } from '../../../../../shared/describe-failure';
import { FAILURES, isFailure } from '../../../../../shared/failures';
import type { ErrorPart } from '../../../../../shared/types/messages';
import { useLanguage } from '../../../lib/language';

/** Error card with the reason in words, and what to do next. The original error message is its tooltip. */
export function ErrorMessageCard({ part: { raw, text, hint } }: { part: ErrorPart }) {
  const message = raw || text;
  const reason = describeFailure(message, useLanguage());
  // The hint would advise to compact the conversation once more.
  const hasCompacted = isFailure(message, FAILURES.wasTooLong, FAILURES.tooLongForModel);
  return (
    <div className="reading-inset my-3">
      <section className="message-error" role="alert">
        <p>
          <TriangleAlert />
          Error
        </p>
        <pre title={message}>{reason}</pre>
        {hint && !hasCompacted && !reason.includes(hint) && <div className="mt-2">{hint}</div>}
      </section>
    </div>
  );
}
