import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

import { withPlainFile } from '../../platform/files';
import { withoutHereDocuments } from '../bash/shell-syntax';
import type { MarigroveSessionManager } from '../sessions/session-manager';
import { expandHome } from '../vault/files/vault-path';
import { callingSession } from './calling-session';

/** A larger file is no text that a model writes anew from memory. */
const MAX_SIZE = 5_000_000;
const MAX_NAMED_FILES = 50;

/**
 * Optimistic locking: knows each file as its conversation last read or wrote it, also after a restart. A model writes
 * whole files from memory, and would wipe out what somebody else has added since.
 */
export class SeenFiles {
  constructor(private readonly session: MarigroveSessionManager) {}

  /** A file that the conversation never touched counts as unchanged. */
  async hasChanged(path: string): Promise<boolean> {
    const known = this.session.getSeenDigest(path);
    const bytes = known === undefined ? undefined : await readSmallFile(path);
    return bytes !== undefined && digestOf(bytes) !== known;
  }

  /** Call it before reading a file, or with the text that was written: somebody may save the file right after that. */
  async remember(path: string, written?: string): Promise<void> {
    const bytes = written ?? (await readSmallFile(path));
    if (bytes !== undefined) this.session.setSeenDigest(path, digestOf(bytes));
  }

  /** For what may be only a part of a file: then the model still has not seen what somebody else has added elsewhere. */
  async rememberShown(path: string, shown: string): Promise<void> {
    const isWhole = async () => shown.includes(String(await readSmallFile(path)).trim());
    if (!(await this.hasChanged(path)) || (await isWhole())) await this.remember(path);
  }

  /** To be called before a command, and the answer after it: the command may show files, as `cat` does, or change them. */
  async followCommand(command: string, folder: string): Promise<(output: string) => Promise<void>> {
    const files = filesNamedIn(command, folder);
    const changed = new Set<string>();
    for (const path of files) if (existsSync(path) && (await this.hasChanged(path))) changed.add(path);
    return async (output) => {
      for (const path of files)
        await (changed.has(path) ? this.rememberShown(path, output) : this.remember(path));
    };
  }
}

/** For the conversation of the current tool call. */
export function seenFiles(): SeenFiles | undefined {
  const session = callingSession();
  return session && new SeenFiles(session);
}

const digestOf = (bytes: Buffer | string): string =>
  createHash('sha256').update(bytes).digest('base64url').slice(0, 16);

/** Undefined when there is no such file. */
const readSmallFile = (path: string): Promise<Buffer | undefined> =>
  withPlainFile(path, async (file) => {
    const { size } = await file.stat();
    if (size > MAX_SIZE) return undefined;
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size), 0, size, 0);
    return buffer.subarray(0, bytesRead);
  }).catch(() => undefined);

/** All words of a command as paths, because any of them may be a file. */
function filesNamedIn(command: string, startFolder: string): string[] {
  const words = withoutHereDocuments(command).match(/(?:\\.|"[^"]*"|'[^']*'|[^\s"'\\|&;<>()])+/g) ?? [];
  const files = new Set<string>();
  let folder = startFolder;
  for (const [index, word] of words.slice(0, MAX_NAMED_FILES).entries()) {
    const path = resolve(folder, expandHome(word.replace(/\\(.)|["']/g, '$1')));
    if (words[index - 1] === 'cd') folder = path;
    else files.add(path);
  }
  return [...files];
}
