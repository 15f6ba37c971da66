import { lstatSync, renameSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { writeFileAtomic } from '../../platform/files';
import type { FileContent, InboxFile } from '../../shared/types/notes';
import { messageOf } from '../../shared/values';
import { changeFile } from './change-file';
import { resolve } from './file-service';
import { makeFolder } from './vault-folder';

/** The notes that lie directly in the inbox; none when anything about them cannot be read. */
export async function loadInboxFiles(inboxPath: string): Promise<InboxFile[]> {
  const folder = resolve(inboxPath);
  try {
    const files: InboxFile[] = [];
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      if (!entry.isFile() || !entry.name.endsWith('.md')) continue;
      const content = await readFile(join(folder, entry.name), 'utf8');
      files.push({ path: join(inboxPath, entry.name).replaceAll('\\', '/'), name: entry.name, content });
    }
    return files;
  } catch {
    return [];
  }
}

/** Never replaces what is there: the message then begins with "DUPLICATE_FILE:", which the window looks for. */
export async function moveFile(sourcePath: string, targetPath: string): Promise<void> {
  const source = resolve(sourcePath);
  const target = resolve(targetPath);
  await changeFile([source, target], () => {
    makeFolder(dirname(target));
    // Synchronous, so that hardly any other program can put a file there between the test and the move.
    if (lstatSync(target, { throwIfNoEntry: false })) throw new Error(`DUPLICATE_FILE:${targetPath}`);
    renameSync(source, target);
  });
}

export async function writeVaultFile(path: string, content: string): Promise<void> {
  const target = resolve(path);
  await changeFile(target, async () => {
    makeFolder(dirname(target));
    await writeFileAtomic(target, content);
  });
}

/** Tells a failure in its answer, so that a preview can show it. */
export async function readFileContent(path: string): Promise<FileContent> {
  const file = resolve(path);
  try {
    return { content: await readFile(file, 'utf8') };
  } catch (error) {
    return { content: '', error: messageOf(error) };
  }
}
