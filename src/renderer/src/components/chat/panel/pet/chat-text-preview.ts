import type { MessagePart } from '../../../../../../shared/types/messages';

const PREVIEW_LENGTH = 220;

/** The last characters of the text parts, on one line. */
export function getChatTextPreview(parts: MessagePart[]): string {
  let preview = '';
  for (const part of parts.toReversed()) {
    if (preview.length >= PREVIEW_LENGTH) break;
    if (part.type === 'text') preview = `${lastWords(part.text)} ${preview}`.trim();
  }
  return preview.slice(-PREVIEW_LENGTH);
}

/** Reads only the end of a long text, for performance: this runs again with every update of a streaming answer. */
function lastWords(text: string): string {
  for (let length = 4 * PREVIEW_LENGTH; ; length *= 4) {
    const words = text.slice(-length).replace(/\s+/g, ' ').trim();
    if (words.length >= PREVIEW_LENGTH || length >= text.length) return words;
  }
}
