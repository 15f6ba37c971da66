import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { isDeepStrictEqual } from 'node:util';

import { createPacer } from '../threads';
import { toEntry, type SessionEntry, type SessionHeaderEntry } from './entries';
import { newEntryId } from './ids';
import { lineRanges, parseLine } from './lines';

/** The content of a session file in memory. */
export class SessionContent {
  /** Every line, including those of unknown types, so that a lost file can be written again completely. */
  readonly lines: Record<string, unknown>[] = [];
  header: SessionHeaderEntry | undefined;
  size = 0;
  readonly entries: SessionEntry[] = [];
  private readonly places = new Map<string, { entry: SessionEntry; end: number }>();

  getEntry(id: string): SessionEntry | undefined {
    return this.places.get(id)?.entry;
  }

  newEntryId(): string {
    return newEntryId((id) => this.places.has(id));
  }

  /** The number of bytes between the end of an entry's line and the end of the file. */
  bytesAfter(entryId: string): number {
    return this.size - (this.places.get(entryId)?.end ?? 0);
  }

  /** Returns the text of the new line. It is parsed again, so that the entry in memory equals the one on disk. */
  append(line: object): string {
    const text = JSON.stringify(line);
    this.addLine(text, this.size + Buffer.byteLength(text) + 1);
    return `${text}\n`;
  }

  /** Adds the next line, which ends at the given byte of the file. An invalid line is skipped. */
  addLine(text: string, end: number): void {
    this.size = end;
    const line = parseLine(text);
    if (!line) return;
    this.lines.push(line);
    if (!this.header && isHeader(line)) this.header = line;
    const entry = toEntry(line, () => this.newEntryId());
    if (!entry || this.isRepeated(entry)) return;
    this.entries.push(entry);
    this.places.set(entry.id, { entry, end });
  }

  /** The lines that another version of the file lacks. */
  linesMissingIn(version: SessionContent): object[] {
    const known = new Set(version.lines.map(keyOf));
    return this.lines.filter((line) => !isHeader(line) && !known.has(keyOf(line)));
  }

  /** Whoever joins two versions in git or by hand and keeps both, has the lines that both hold twice. */
  private isRepeated(entry: SessionEntry): boolean {
    const known = this.getEntry(entry.id);
    return known !== undefined && isDeepStrictEqual(known, entry);
  }
}

/** Recognises a line in another file. Ids alone are short, and unique only in their own file. */
const keyOf = (line: Record<string, unknown>): string =>
  typeof line.id === 'string' ? `${line.id} ${String(line.timestamp)}` : JSON.stringify(line);

function isHeader(line: Record<string, unknown>): line is Record<string, unknown> & SessionHeaderEntry {
  return line.type === 'session' && typeof line.id === 'string';
}

export async function readSessionContent(path: string): Promise<SessionContent> {
  const bytes = await readFile(path);
  const content = new SessionContent();
  const pause = createPacer();
  for (const [start, end] of lineRanges(bytes)) {
    content.addLine(bytes.toString('utf8', start, end), end + 1);
    await pause();
  }
  content.size = bytes.length; // one less than counted when a crash cut off the last line break
  return content;
}

/** The synchronous form, for callers that cannot wait. A long session blocks the main thread. */
export function readSessionContentSync(path: string): SessionContent {
  const bytes = readFileSync(path);
  const content = new SessionContent();
  for (const [start, end] of lineRanges(bytes)) content.addLine(bytes.toString('utf8', start, end), end + 1);
  return content;
}
