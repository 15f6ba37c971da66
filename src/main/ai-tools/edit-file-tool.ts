import { Type } from 'typebox';

import { readUtf8, writeFileAtomic } from '../../platform/files';
import { changeFile } from '../vault/files/change-file';
import { backUpFile, resolveToolPath } from '../vault/files/path-validator';
import { expandHome } from '../vault/files/vault-path';
import { allowPreview } from '../vault/notes/note-files';
import { defineTool } from './define-tool';

const DESCRIPTION = `Make a precise string replacement in an existing file (vault-relative or absolute path).
Provide the exact 'old_string' to find and the 'new_string' to replace it with.
The old_string must be unique in the file (unless replace_all is true).
If old_string is not unique and replace_all is false, returns an error — provide more context to make it unique.
A backup is created automatically before editing.
Do NOT use line numbers — provide the actual text content to match.`;

interface Edit {
  path: string;
  old_string: string;
  new_string: string;
  replace_all?: boolean;
}

export const editFileTool = defineTool({
  name: 'edit_file',
  label: 'Edit File',
  description: DESCRIPTION,
  parameters: Type.Object({
    path: Type.String({ description: 'Vault-relative path or absolute path' }),
    old_string: Type.String({ description: 'The exact text to find (must be unique unless replace_all)' }),
    new_string: Type.String({ description: 'The replacement text' }),
    replace_all: Type.Optional(
      Type.Boolean({ default: false, description: 'Replace all occurrences (default false)' }),
    ),
  }),
  failure: 'Edit failed',
  async run(edit, signal) {
    if (!edit.old_string) return { error: 'old_string is empty' };
    const { fullPath, error } = await resolveToolPath(edit.path);
    return error ? { error } : changeFile(fullPath, () => editFile(fullPath, edit, signal), signal);
  },
});

async function editFile(
  fullPath: string,
  { path, old_string: wanted, new_string: replacement, replace_all: all }: Edit,
  signal?: AbortSignal,
) {
  const text = await readUtf8(fullPath);
  const pieces = text.split(wanted);
  const found = pieces.length - 1;
  if (found === 0) {
    return {
      error: 'old_string not found in file',
      hint: 'Make sure the exact text exists. Check whitespace and indentation.',
    };
  }
  const first = text.indexOf(wanted);
  // Overlapping matches are ambiguous as well: "aaa" holds "aa" at two positions, although split() finds only one.
  if (!all && text.includes(wanted, first + 1)) {
    return {
      error: `old_string is not unique (${found} occurrences)`,
      hint: 'Provide more surrounding context to make it unique, or set replace_all to true',
    };
  }

  await backUpFile(fullPath);
  signal?.throwIfAborted(); // a slow disk may have held this up until after the queue went on
  await writeFileAtomic(fullPath, pieces.join(replacement));
  allowPreview(fullPath);
  return { path: expandHome(path.trim()), replacements: found, backedUp: true };
}
