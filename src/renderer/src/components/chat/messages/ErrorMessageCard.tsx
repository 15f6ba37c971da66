import { TriangleAlert } from 'lucide-react';

import { FAILURES, isFailure } from '../../../../../shared/failures';
import { sayAIError } from '../../../../../shared/say-ai-error';
import type { ErrorPart } from '../../../../../shared/types/messages';
import { useLanguage } from '../../../lib/language';

const TITLE = { en: 'Error', zh: '错误' };

/** Error card with the reason in words, and what to do next. The original error message is its tooltip. */
export function ErrorMessageCard({ part }: { part: ErrorPart }) {
  const language = useLanguage();
  const message = part.raw || part.text;
  const { reason, hint } = sayAIError(part, language);
  // The hint would advise to compact the conversation, which has been done or does not help.
  const { wasTooLong, tooLongForModel, messageTooLong } = FAILURES;
  const needsNoHint = isFailure(message, wasTooLong, tooLongForModel, messageTooLong);
  return (
    <div className="reading-inset my-3">
      <section className="message-error" role="alert">
        <p>
          <TriangleAlert />
          {TITLE[language]}
        </p>
        <pre title={message}>{reason}</pre>
        {hint && !needsNoHint && !reason.includes(hint) && <div className="mt-2">{hint}</div>}
      </section>
    </div>
  );
}
