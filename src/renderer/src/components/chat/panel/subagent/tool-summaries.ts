import { startOf } from '../../../../../../shared/cut-text';
import type { Language } from '../../../../../../shared/types/settings';
import { parseRecord, shownText } from '../../../../lib/read-result';
import { SUBAGENT_TEXT } from '../../cards/subagent/subagent-texts';

/** Short summary of a tool call's arguments; empty for tools that have none. */
export function summarizeArgs(name: string, args: string): string {
  const fields = parseRecord(args);
  switch (name) {
    case 'query_vault_db':
      return startOf(shownText(fields?.sql), 60);
    case 'read_note_content':
    case 'write_file':
    case 'edit_file':
      return shownText(fields?.path);
    default:
      return '';
  }
}

/** Short summary of the result of a call that has not failed. */
export function summarizeResult(result: string | undefined, language: Language): string {
  const text = SUBAGENT_TEXT[language];
  if (!result) return '';
  const fields = parseRecord(result);
  if (!fields) return startOf(result, 40);
  const { rows, content, path } = fields;
  if (Array.isArray(rows)) return text.results(rows.length);
  if (typeof content === 'string') return text.characters(content.length);
  return shownText(path);
}
