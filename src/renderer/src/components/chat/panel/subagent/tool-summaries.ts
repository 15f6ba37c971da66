import { startOf } from '../../../../../../shared/cut-text';
import { parseRecord, shownText } from '../../../../lib/read-result';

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

/** Short summary of a tool result. */
export function summarizeResult(result: string | undefined, isError: boolean): string {
  if (!result) return '';
  const fields = parseRecord(result);
  if (!fields) return startOf(result, 40);
  const { rows, content, path, error } = fields;
  if (Array.isArray(rows)) return `${rows.length} 条结果`;
  if (typeof content === 'string') return `${content.length} 字符`;
  return shownText(path) || (isError ? shownText(error) || '失败' : '');
}
