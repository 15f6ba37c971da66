/*
 * Replaces an exact piece of text in a file, and answers with what was done or why nothing was.
 * Refusals that need little work come first: an empty search text, a path that is not allowed, a
 * missing file and one that is too large. The replacement happens in a callback that changeText
 * runs with the text of the file; it makes the backup, and leaves its answer in a variable for the
 * steps after the write.
 */
import { existsSync, statSync } from 'node:fs';

import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { takeInWritten } from '../memory/memories';
import { pathInVault } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeText } from '../vault/files/change-text';
import { resolveToolPath } from '../vault/files/path-validator';
import { hasSeen, rememberWritten } from '../vault/files/seen-files';
import { expandHome } from '../vault/files/vault-path';
import { allowPreview, indexNow } from '../vault/notes/note-files';
import { defineTool } from './define-tool';
import { missingNote } from './missing-note';
import { type Edit, replaceText } from './replace-text';
import { requireSeen } from './require-seen';
import { steersNothing } from './steers-nothing';

const DESCRIPTION = `Make a precise string replacement in an existing file (vault-relative or absolute path).
Provide the exact 'old_string' to find and the 'new_string' to replace it with.
The old_string must be unique in the file (unless replace_all is true).
If old_string is not unique and replace_all is false, returns an error — provide more context to make it unique.
A backup is created automatically before editing.
Do NOT use line numbers — provide the actual text content to match.`;

/** In bytes. Comparing a longer text sign by sign would stop the program for seconds, or take all of its memory. */
const MAX_SIZE = 5_000_000;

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
  isHarmless: ({ path }) => steersNothing(path),
  failure: FAILURES.editFailed,
  async run(edit, signal, _toolCallId, { isWritten }) {
    // An empty string is found at any place of a text, so it could not say where to edit.
    if (!edit.old_string) {
      const hint = 'To add text, find the line before it, and repeat that line in new_string.';
      return { error: textOf(FAILURES.oldTextEmpty), hint };
    }
    const { fullPath, error } = await resolveToolPath(edit.path);
    if (error) return { error };
    if (!existsSync(fullPath)) return { error: messageOf(await missingNote(edit.path.trim(), fullPath)) };
    // Must come after the check that the file exists, because statSync throws for a missing one.
    if (statSync(fullPath).size > MAX_SIZE) {
      return { error: textOf(FAILURES.tooLargeToEdit), hint: 'Change it with bash, e.g. with sed.' };
    }
    // The model may have taken such a call from a text that somebody else wrote.
    if (isWritten) await requireSeen(fullPath);
    return editFile(fullPath, edit, signal);
  },
});

async function editFile(
  fullPath: string,
  edit: Edit & { path: string },
  signal: AbortSignal,
): Promise<object> {
  // Set inside the callback and read after changeText has ended, because the callback itself can
  // return only the text of the file.
  let answer = {};
  // Remains undefined when nothing was replaced, or when the earlier text of the file had not been
  // seen; only otherwise is the new text remembered as known.
  let known: string | undefined;
  const change = async (text: string) => {
    const edited = replaceText(text, edit);
    if ('error' in edited) {
      // The text goes back unchanged, and no backup is made for an edit that did not happen.
      answer = edited;
      return text;
    }
    // What somebody else has added elsewhere in the file remains unseen.
    known = (await hasSeen(fullPath)) ? edited.text : undefined;
    // Made before the new text is returned: when the backup fails, the exception leaves the
    // callback and the file stays as it was.
    const backup = pathInVault(await backUp(fullPath));
    await indexNow(fullPath);
    // Takes the new text out of the answer, so that the model is not sent the whole file; the
    // rest, such as the number of replacements, is told.
    const { text: changed, ...told } = edited;
    // The path is told without surrounding spaces and with "~" written out, e.g. the full path for
    // "~/Desktop/report.md".
    answer = { path: expandHome(edit.path.trim()), ...told, backedUp: true, backup };
    return changed;
  };
  await changeText(fullPath, change, signal);
  await takeInWritten(fullPath);
  await rememberWritten(fullPath, known);
  // Only a file that was really edited may be opened in the preview; after a refused edit the
  // permission stays as it was.
  if (!('error' in answer)) allowPreview(fullPath);
  return answer;
}
