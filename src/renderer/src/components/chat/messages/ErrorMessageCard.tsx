import { TriangleAlert } from 'lucide-react';

import type { ErrorPart } from '../../../../../shared/types/messages';

/** Error card with the original error message. */
export const ErrorMessageCard = ({ part: { raw, text, hint } }: { part: ErrorPart }) => (
  <div className="reading-inset my-3">
    <section className="message-error" role="alert">
      <p>
        <TriangleAlert />
        Error
      </p>
      <pre>{raw || text}</pre>
      {hint && <div className="mt-2">{hint}</div>}
    </section>
  </div>
);
