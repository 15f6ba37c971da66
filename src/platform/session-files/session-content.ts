import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';

import { toEntry, type SessionEntry, type SessionHeaderEntry } from './entries';
import { newEntryId } from './ids';
import { lineRanges, parseLine } from './lines';
import { createPacer } from './pacer';

/** What a session file says, in memory. */
export class SessionContent {
  /** Every line, those of unknown kinds included: they are written again if the file ever gets lost. */
  readonly lines: object[] = [];
  readonly entries: SessionEntry[] = [];
  header: SessionHeaderEntry | undefined;
  size = 0;
  private readonly places = new Map<string, { entry: SessionEntry; end: number }>();

  getEntry(id: string): SessionEntry | undefined {
    return this.places.get(id)?.entry;
  }

  newEntryId(): string {
    return newEntryId((id) => this.places.has(id));
  }

  /** How far the end of an entry's line lies before the end of the file. */
  bytesAfter(entryId: string): number {
    return this.size - (this.places.get(entryId)?.end ?? 0);
  }

  /** Answers the text of the new line. What it says is read back, so that memory holds just what the disk will. */
  append(line: SessionHeaderEntry | SessionEntry): string {
    const text = JSON.stringify(line);
    this.takeLine(text, this.size + Buffer.byteLength(text) + 1);
    return `${text}\n`;
  }

  /** Takes the next line, which ends at that byte of the file. What cannot be read is passed over. */
  takeLine(text: string, end: number): void {
    this.size = end;
    const line = parseLine(text);
    if (!line) return;
    this.lines.push(line);
    if (!this.header && isHeader(line)) this.header = line;
    const entry = toEntry(line, () => this.newEntryId());
    if (!entry) return;
    this.entries.push(entry);
    this.places.set(entry.id, { entry, end });
  }
}

function isHeader(line: Record<string, unknown>): line is Record<string, unknown> & SessionHeaderEntry {
  return line.type === 'session' && typeof line.id === 'string';
}

export async function readSessionContent(path: string): Promise<SessionContent> {
  const bytes = await readFile(path);
  const content = new SessionContent();
  const pause = createPacer();
  for (const [start, end] of lineRanges(bytes)) {
    content.takeLine(bytes.toString('utf8', start, end), end + 1);
    await pause();
  }
  return content;
}

/** For callers that cannot wait; a long session holds up the whole program. */
export function readSessionContentSync(path: string): SessionContent {
  const bytes = readFileSync(path);
  const content = new SessionContent();
  for (const [start, end] of lineRanges(bytes)) content.takeLine(bytes.toString('utf8', start, end), end + 1);
  return content;
}
