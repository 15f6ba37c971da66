import { existsSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';

import { numberedPath } from '../../platform/files';
import { fileTimeToSecond } from '../../shared/file-time';
import { isRecord } from '../../shared/values';
import { getVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';

/** Identifies the tool call whose result is stored. */
export interface ResultSource {
  toolName: string;
  toolCallId: string;
  /** A file of the vault that holds the whole text already, such as a note. */
  file?: string;
  /** Where in that file the text begins, if not at its start. */
  firstLine?: number;
  firstCharacter?: number;
  /** What the model was told of the whole text when this was cut before. */
  notice?: string;
}

const IN_VAULT = ['.marigrove', 'tool-results'];

/** Writes a result to a new file in the vault, where the agent can read it in parts. Returns the path in the vault. */
export function keepResult(content: string, { toolName, toolCallId }: ResultSource): string {
  const folder = join(getVaultPath() || homedir(), ...IN_VAULT);
  makeFolder(folder);

  // Sanitized against path traversal: the id comes from the model's endpoint and may hold anything, even "../".
  const shortId = sanitized(toolCallId.replace(/^call_/, '').slice(0, 12));
  const name = `${sanitized(toolName)}-${fileTimeToSecond()}-${shortId}.txt`;
  for (let number = 1; ; number++) {
    const path = numberedPath(join(folder, name), number);
    try {
      writeFileSync(path, content, { flag: 'wx' });
      return [...IN_VAULT, basename(path)].join('/');
    } catch (error) {
      if (!isRecord(error) || error.code !== 'EEXIST') throw error;
    }
  }
}

const sanitized = (text: string) => text.replace(/[^A-Za-z0-9_-]/g, '_');

/** The names of the files that a conversation got in place of long results. */
export const resultsNamedIn = (conversation: Buffer): string[] =>
  Array.from(conversation.toString('latin1').matchAll(NAMED), ([, name = '']) => name);

/** As `limitToolResult` names a file, in Latin letters alone. */
const NAMED = /: \.marigrove\/tool-results\/([\w-]+\.txt)\]/g;

export function deleteResults(names: Iterable<string>): void {
  const vault = realpathSync(getVaultPath());
  const folder = join(vault, ...IN_VAULT);
  // The names come from a file that others may have written, and a link in a foreign vault may lead anywhere.
  if (!existsSync(folder) || realpathSync(folder) !== folder) return;
  for (const name of names) rmSync(join(folder, basename(name)), { force: true });
}
