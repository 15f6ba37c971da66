import { memo, useMemo, useRef } from 'react';

import { classNames } from '../../../lib/class-names';
import { useWantedPlace } from '../follow-wiki-link';
import type { WikiLinkHandler } from '../markdown/inline-text';
import { MarkdownRenderer } from '../markdown/MarkdownRenderer';
import { MarkdownSegment } from '../markdown/MarkdownSegment';
import { preprocessObsidianImageEmbeds } from '../obsidian-embed';
import { getFileLanguage, isMarkdownPath, wrapInCodeFence } from './file-language';
import { extractFrontmatter } from './frontmatter';
import { ObsidianProperties } from './ObsidianProperties';

interface NoteMarkdownPreviewProps {
  /** The whole text of the file. */
  content: string;
  /** Decides by its extension how the text is shown; without a path it is shown as Markdown. */
  filePath?: string;
  /** Keeps a margin around the text. */
  padded?: boolean;
  onWikiLinkClick?: WikiLinkHandler;
}

/** Preview of a text file: a note with its properties, or any other text as code. */
export const NoteMarkdownPreview = memo(function NoteMarkdownPreview({
  content,
  filePath,
  padded = true,
  onWikiLinkClick,
}: NoteMarkdownPreviewProps) {
  const isNote = !filePath || isMarkdownPath(filePath);
  const { properties, body } = useMemo(() => readFile(content, filePath), [content, filePath]);
  const article = useRef<HTMLElement>(null);
  useWantedPlace(article, filePath);
  return (
    <article ref={article} className={classNames('file-text', padded && 'px-6 py-5', isNote && 'note')}>
      {properties && <ObsidianProperties properties={properties} />}
      {isNote ? (
        <MarkdownRenderer
          content={body}
          noPadding
          activeFilePath={filePath}
          onWikiLinkClick={onWikiLinkClick}
        />
      ) : (
        // Not MarkdownRenderer: it would split the code at anything that looks like a chart or a callout.
        <div className="reading">
          <MarkdownSegment content={body} />
        </div>
      )}
    </article>
  );
});

function readFile(content: string, filePath?: string) {
  if (!filePath) return { properties: null, body: content };
  if (!isMarkdownPath(filePath)) {
    return { properties: null, body: wrapInCodeFence(content, getFileLanguage(filePath)) };
  }
  const { properties, body } = extractFrontmatter(content);
  return { properties, body: preprocessObsidianImageEmbeds(body) };
}
