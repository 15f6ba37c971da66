import { PREVIEW_LENGTH } from '../../../shared/cut-text';
import { withoutEmphasis } from '../../../shared/without-emphasis';

/** Markdown without its signs. A text that was cut in the middle may hold half a link or an open code block. */
export const plainText = (markdown: string): string =>
  withoutEmphasis(
    markdown
      .replace(/!?\[([^[\]]*)\]\([^)]*\)?/g, '$1')
      .replace(/```\S*|`/g, '')
      .replace(/\|[\s|:-]*/g, ' ') // the cells of a table
      .replace(/(?<!\S)#+\s|^\s*[-*+>]\s/g, ''),
  )
    .replace(/\s+/g, ' ')
    .trim();

/** The preview of a conversation, with an ellipsis where it was cut. */
export const plainPreview = (preview: string): string =>
  plainText(preview) + (preview.length < PREVIEW_LENGTH ? '' : '…');
