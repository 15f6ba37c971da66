import { memo } from 'react';

import { shorten } from '../../../../../../shared/cut-text';
import { isRecord } from '../../../../../../shared/values';
import { parseNestedJson } from '../../../../lib/read-result';
import { RawText } from '../ResultLines';

const PREVIEW_CHARS = 500;

/** The note in a result of "read_note_content"; a result without one is returned unchanged. */
export function extractNoteContent(result: string): string {
  const answer = parseNestedJson(result);
  return isRecord(answer) && typeof answer.content === 'string' ? answer.content : result;
}

export const NotePreview = memo(({ content }: { content: string }) => (
  <RawText className="font-sans text-sm text-muted-foreground">{shorten(content, PREVIEW_CHARS)}</RawText>
));
