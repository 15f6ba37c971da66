import { Type } from 'typebox';

import { withPlainFile } from '../../platform/files';
import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf } from '../../shared/failures';
import { isRecord } from '../../shared/values';
import { validateVaultPath } from '../vault/files/path-validator';
import { defineTool } from './define-tool';

/** For memory: how much of it the model gets is decided by the limit for all tool results. */
const MAX_CHARS = 1_000_000;
const MAX_BYTES_PER_CHAR = 3;

export const readNoteContentTool = defineTool({
  name: 'read_note_content',
  label: 'Read Note',
  description: 'Read full Markdown content of a note by path (relative to vault root).',
  parameters: Type.Object({
    path: Type.String({ description: 'Note path relative to vault root (e.g. folder/note.md)' }),
  }),
  parallel: true,
  failsCall: true,
  fileOf: ({ path }) => path.trim(),
  async run({ path }) {
    const { fullPath, error } = await validateVaultPath(path);
    if (error) return { error };
    const text = await readStart(fullPath).catch((error) => {
      if (!isRecord(error) || error.code !== 'ENOENT') throw error;
      throw errorOf(FAILURES.noNote, { path: path.trim() }, { cause: error });
    });
    return { content: text.length > MAX_CHARS ? `${startOf(text, MAX_CHARS)}\n...(truncated)` : text };
  },
});

/** Reads only the beginning, a little more than is shown, so that a huge file takes no more memory than a small one. */
const readStart = (path: string): Promise<string> =>
  withPlainFile(path, async (file) => {
    const { size } = await file.stat();
    const length = Math.min(size, (MAX_CHARS + 1) * MAX_BYTES_PER_CHAR);
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length));
    return buffer.toString('utf8', 0, bytesRead);
  });
