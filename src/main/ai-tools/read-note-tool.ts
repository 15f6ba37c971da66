import type { FileHandle } from 'node:fs/promises';

import { Type } from 'typebox';

import { withPlainFile } from '../../platform/files';
import { startOf } from '../../shared/cut-text';
import { errorOf, FAILURES } from '../../shared/failures';
import { codeOf } from '../../shared/values';
import { resolvePathToRead } from '../vault/files/path-validator';
import { digestOfFile, rememberRead } from '../vault/files/seen-files';
import { defineTool } from './define-tool';
import { missingNote } from './missing-note';
import { BINARY_CHECK_BYTES, isOtherEncoding, isText, MAX_UTF_16_BYTES, utf16Of } from './text-encoding';

/** For memory: how much of it the model gets is decided by the limit for all tool results. */
const MAX_CHARS = 1_000_000;
const MAX_BYTES_PER_CHAR = 3;

export const readNoteContentTool = defineTool({
  name: 'read_note_content',
  label: 'Read Note',
  description: 'Read full Markdown content of a note by path (relative to vault root).',
  parameters: Type.Object({
    path: Type.String({ description: 'Note path relative to vault root (e.g. folder/note.md)' }),
    firstLine: Type.Optional(
      Type.Number({
        default: 1,
        description: 'Line to begin with, to go on reading a long note (default 1)',
      }),
    ),
    firstCharacter: Type.Optional(
      Type.Number({ default: 1, description: 'Character of that line to begin with (default 1)' }),
    ),
  }),
  parallel: true,
  isHarmless: () => true,
  failsCall: true,
  fileOf: ({ path, firstLine, firstCharacter }) => ({ file: path.trim(), firstLine, firstCharacter }),
  async run({ path, firstLine = 1, firstCharacter = 1 }) {
    const { fullPath, error } = await resolvePathToRead(path);
    if (error) return { error };
    const digest = await digestOfFile(fullPath);
    const rest = await readFrom(fullPath, firstLine).catch(async (error) => {
      throw codeOf(error) === 'ENOENT' ? await missingNote(path.trim(), fullPath) : error;
    });
    const text = rest.slice(Math.max(firstCharacter - 1, 0));
    // Of a long note the beginning is enough: of what is lost then, the answer names the backup.
    if (firstLine <= 1 && firstCharacter <= 1) await rememberRead(fullPath, digest);
    return { content: text.length > MAX_CHARS ? `${startOf(text, MAX_CHARS)}\n...(truncated)` : text };
  },
});

const TO_TEXT =
  'With bash, convert it to text, e.g. pdftotext -layout FILE -; a photo or scan has to be attached by the user as PNG or JPEG.';

/** Whether the agent could read this file of the vault: it is a text in an encoding that is known. */
export const isReadable = (path: string): Promise<boolean> =>
  readFrom(path, 1).then(
    () => true,
    () => false,
  );

async function readFrom(path: string, firstLine: number): Promise<string> {
  const text = await readText(path, firstLine);
  if (isOtherEncoding(text)) throw errorOf(FAILURES.otherEncoding);
  return text;
}

/** Reads a little more than is shown, and not the rest, so that a huge file takes no more memory than a small one. */
const readText = (path: string, firstLine: number): Promise<string> =>
  withPlainFile(path, async (file) => {
    const { size } = await file.stat();
    const readAt = async (start: number, maxBytes: number) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size - start, maxBytes)), {
        position: start,
      });
      return buffer.subarray(0, bytesRead);
    };
    const beginning = await readAt(0, BINARY_CHECK_BYTES);
    const utf16 = utf16Of(beginning);
    if (utf16) {
      const text = new TextDecoder(utf16).decode(await readAt(0, MAX_UTF_16_BYTES));
      return text
        .split('\n')
        .slice(Math.max(firstLine - 1, 0))
        .join('\n');
    }
    if (!isText(beginning)) throw errorOf(FAILURES.notText, { hint: TO_TEXT });
    const start = firstLine > 1 ? await findLine(file, firstLine) : 0;
    return (await readAt(start, (MAX_CHARS + 1) * MAX_BYTES_PER_CHAR)).toString('utf8');
  });

/** The position of a line in bytes, or the end of a file that has fewer lines. */
async function findLine(file: FileHandle, line: number): Promise<number> {
  let linesLeft = line - 1;
  let chunkStart = 0;
  for await (const chunk of file.createReadStream({ start: 0, autoClose: false }) as AsyncIterable<Buffer>) {
    for (let at = chunk.indexOf('\n'); at >= 0; at = chunk.indexOf('\n', at + 1)) {
      if (--linesLeft <= 0) return chunkStart + at + 1;
    }
    chunkStart += chunk.length;
  }
  return chunkStart;
}
