import { memo } from 'react';

import { processTextWithWiki } from '../../reading/markdown/inline-text';

/** Text of a user message. Not rendered as Markdown; only highlights and the composer's chips are styled. */
export const UserTextContent = memo(({ text }: { text: string }) => (
  <p className="whitespace-pre-wrap [unicode-bidi:plaintext]">{processTextWithWiki(text)}</p>
));
