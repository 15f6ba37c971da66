import { existsSync } from 'node:fs';

import { Type } from 'typebox';

import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { FAILURES, textOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { pathInVault } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeText } from '../vault/files/change-text';
import { resolveToolPath } from '../vault/files/path-validator';
import { expandHome } from '../vault/files/vault-path';
import { allowPreview, indexNow } from '../vault/notes/note-files';
import { defineTool } from './define-tool';
import { nearestTo, placesOf } from './places-in-text';
import { replaceAlike } from './replace-alike';
import { missingNote, seenFiles } from './seen-files';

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
  failure: FAILURES.editFailed,
  async run(edit, signal) {
    if (!edit.old_string) {
      const hint = 'To add text, find the line before it, and repeat that line in new_string.';
      return { error: textOf(FAILURES.oldTextEmpty), hint };
    }
    const { fullPath, error } = await resolveToolPath(edit.path);
    if (error) return { error };
    if (!existsSync(fullPath)) return { error: messageOf(await missingNote(edit.path.trim(), fullPath)) };
    return editFile(fullPath, edit, signal);
  },
});

async function editFile(fullPath: string, edit: Edit, signal: AbortSignal): Promise<object> {
  const seen = seenFiles();
  let answer = {};
  let known: string | undefined;
  const change = async (text: string) => {
    const edited = replaceText(text, edit);
    if ('error' in edited) {
      answer = edited;
      return text;
    }
    // What somebody else has added elsewhere in the file remains unseen.
    known = (await seen?.hasChanged(fullPath)) ? undefined : edited.text;
    const backup = pathInVault(await backUp(fullPath));
    await indexNow(fullPath);
    const { replacements } = edited;
    answer = { path: expandHome(edit.path.trim()), replacements, backedUp: true, backup };
    return edited.text;
  };
  await changeText(fullPath, change, signal);
  if (known !== undefined) await seen?.remember(fullPath, known);
  if (!('error' in answer)) allowPreview(fullPath);
  return answer;
}

/** In a longer text only the exact words are looked for: everything else would take too long. */
const MAX_LENGTH_TO_COMPARE = 1_000_000;

type Replaced =
  | { text: string; replacements: number }
  | { error: string; hint: string; nearest?: string; places?: string[] };

function replaceText(text: string, edit: Edit): Replaced {
  const { wanted, replacement } = withLineEndsOf(text, edit);
  const pieces = text.split(wanted);
  const found = pieces.length - 1;
  const isComparable = text.length <= MAX_LENGTH_TO_COMPARE;
  if (found === 0) {
    const edited =
      isComparable && !edit.replace_all ? replaceAlike(text, edit.old_string, edit.new_string) : undefined;
    if (edited !== undefined) return { text: edited, replacements: 1 };
    if (edit.old_string.endsWith('\n') && !text.endsWith('\n')) {
      // The last line of many notes has no line end.
      const atEnd = replaceText(text + (text.includes('\r\n') ? '\r\n' : '\n'), edit);
      if (!('error' in atEnd)) return atEnd;
    }
    return {
      error: textOf(FAILURES.oldTextNotFound),
      hint: 'Make sure the exact text exists. Check whitespace and indentation.',
      nearest: isComparable ? nearestTo(edit.old_string, withPlainLineEnds(text)) : undefined,
    };
  }
  // Overlapping matches are ambiguous as well: "aaa" holds "aa" at two positions, although split() finds only one.
  const afterFirst = text.slice(pieces[0]?.length).replace(/^(?:\r\n|[^])/, '');
  if (!edit.replace_all && afterFirst.split(wanted).length > 1) {
    return {
      error: textOf(FAILURES.oldTextNotUnique, { n: found }),
      hint: 'Provide more surrounding context to make it unique, or set replace_all to true',
      places: isComparable
        ? placesOf(withPlainLineEnds(text), withPlainLineEnds(edit.old_string))
        : undefined,
    };
  }
  return { text: pieces.join(replacement), replacements: found };
}

const withPlainLineEnds = (text: string): string => text.replaceAll('\r\n', '\n');

/**
 * Line endings: models write "\n" whatever the file has, and a file must not end up with both kinds. In one that has both,
 * each "\n" matches either; the new text stays as it is where the old one was sent exactly.
 */
function withLineEndsOf(text: string, { old_string: wanted, new_string: replacement }: Edit) {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const isMixed = lineEnd === '\r\n' && /(?<!\r)\n/.test(text);
  const fit = (part: string) => part.replace(/\r?\n/g, lineEnd);
  const isAsSent = text.includes(wanted) && (isMixed || lineEnd === '\n');
  return {
    wanted: isMixed ? withAnyLineEnds(wanted) : isAsSent ? wanted : fit(wanted),
    replacement: isAsSent ? replacement : fit(replacement),
  };
}

function withAnyLineEnds(text: string): RegExp {
  return new RegExp(text.split(/\r?\n/).map(escapeForRegExp).join('\\r?\\n'));
}
