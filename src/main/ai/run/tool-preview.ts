import { isRecord } from '../../../shared/values';

/** Tools whose card is shown while the model still streams their arguments, which may contain a whole file. */
const FILE_TOOL_NAMES: readonly string[] = ['edit_file', 'write_file', 'read_note_content', 'list_files'];

export const isFileTool = (name: string): boolean => FILE_TOOL_NAMES.includes(name);

/** Extracts the path from incomplete JSON arguments; null until the path is complete. */
export function extractPathFromPartialArgs(partialArgs: string): string | null {
  try {
    const args: unknown = JSON.parse(partialArgs);
    return isRecord(args) && typeof args.path === 'string' ? args.path : null;
  } catch {
    return /"path"\s*:\s*"([^"]*)"/.exec(partialArgs)?.[1] ?? null;
  }
}
