import type { MessagePart } from '../../../../../../shared/types/messages';

const PREVIEW_LENGTH = 220;

/** The end of what the parts say, in one line. */
export function getChatTextPreview(parts: MessagePart[]): string {
  let preview = '';
  for (const part of parts.toReversed()) {
    if (preview.length >= PREVIEW_LENGTH) break;
    if (part.type === 'text') preview = `${lastWords(part.text)} ${preview}`.trim();
  }
  return preview.slice(-PREVIEW_LENGTH);
}

/** Looks at no more of a long text than it needs: this is asked while the text grows. */
function lastWords(text: string): string {
  for (let length = 4 * PREVIEW_LENGTH; ; length *= 4) {
    const words = text.slice(-length).replace(/\s+/g, ' ').trim();
    if (words.length >= PREVIEW_LENGTH || length >= text.length) return words;
  }
}
