import { TriangleAlert } from 'lucide-react';

import { sayAIError } from '../../../../../shared/say-ai-error';
import type { ErrorPart } from '../../../../../shared/types/messages';
import { useLanguage } from '../../../lib/language';

const TITLE = { en: 'Error', zh: '错误' };

/** Error card with the reason in words, and what to do next. The original error message is its tooltip. */
export function ErrorMessageCard({ part }: { part: ErrorPart }) {
  const language = useLanguage();
  const { reason, advice } = sayAIError(part, language);
  return (
    <div className="reading-inset my-3">
      <section className="message-error" role="alert">
        <p>
          <TriangleAlert />
          {TITLE[language]}
        </p>
        <pre title={part.raw || part.text}>{reason}</pre>
        {advice && <div className="mt-2">{advice}</div>}
      </section>
    </div>
  );
}
