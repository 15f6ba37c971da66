import { isRecord } from '../../../shared/values';

/** Tools whose card appears while the model still writes their arguments, which may be a whole file. */
const FILE_TOOL_NAMES: readonly string[] = ['edit_file', 'write_file', 'read_note_content', 'list_files'];

export const isFileTool = (name: string): boolean => FILE_TOOL_NAMES.includes(name);

/** The path in arguments that may still break off anywhere; null until it is there whole. */
export function extractPathFromPartialArgs(partialArgs: string): string | null {
  try {
    const args: unknown = JSON.parse(partialArgs);
    return isRecord(args) && typeof args.path === 'string' ? args.path : null;
  } catch {
    return /"path"\s*:\s*"([^"]*)"/.exec(partialArgs)?.[1] ?? null;
  }
}
