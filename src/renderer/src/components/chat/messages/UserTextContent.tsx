import { memo } from 'react';

import { processTextWithWiki } from '../../reading/markdown/inline-text';

/** What the person wrote, as it was typed; only highlights and the composer's chips are drawn. */
export const UserTextContent = memo(({ text }: { text: string }) => (
  <p className="whitespace-pre-wrap [unicode-bidi:plaintext]">{processTextWithWiki(text)}</p>
));
