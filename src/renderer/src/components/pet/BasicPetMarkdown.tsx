import Markdown from 'react-markdown';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';

const PLUGINS = [remarkGfm, remarkCjkFriendly];

/** The text of a bubble. Without images, which would not fit in. */
export const BasicPetMarkdown = ({ content }: { content: string }) => (
  <div className="pet-text">
    <Markdown remarkPlugins={PLUGINS} disallowedElements={['img']}>
      {content}
    </Markdown>
  </div>
);
