import Markdown from 'react-markdown';

import { MARKDOWN_PLUGINS } from '../../lib/markdown-plugins';

/** The text of a bubble. Without images, which would not fit in. */
export const BasicPetMarkdown = ({ content }: { content: string }) => (
  <div className="pet-text">
    <Markdown remarkPlugins={MARKDOWN_PLUGINS} disallowedElements={['img']}>
      {content}
    </Markdown>
  </div>
);
