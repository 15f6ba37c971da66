import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { isDeepStrictEqual } from 'node:util';

import { textList } from '../../shared/values';
import { createPacer } from '../threads';
import { toEntry, type SessionEntry, type SessionHeaderEntry } from './entries';
import { newEntryId } from './ids';
import { lineRanges, parseLine } from './lines';
import { orderTurns } from './order-turns';

/** The content of a session file in memory. */
export class SessionContent {
  /** Every line, including those of unknown types, so that a lost file can be written again completely. */
  readonly lines: Record<string, unknown>[] = [];
  header: SessionHeaderEntry | undefined;
  size = 0;
  /**
   * The newest entry of each branch. There are several after a sync service or git has brought together what two
   * computers have written, until the next entry joins them.
   */
  readonly tips = new Set<string>();
  private readonly inFile: SessionEntry[] = [];
  /** The same in another order, for a session with branches. Undefined when it has to be worked out again. */
  private ordered: SessionEntry[] | undefined = this.inFile;
  private readonly places = new Map<string, { entry: SessionEntry; end: number }>();

  /** In the order in which they were said. */
  get entries(): readonly SessionEntry[] {
    return (this.ordered ??= orderTurns(this.inFile));
  }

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
    const followed = this.tipsBefore(entry);
    // A compaction replaces everything before it. One that was made in a branch does not know the others.
    const isPartial = entry.type === 'compaction' && followed.length < this.tips.size;
    const effective = isPartial ? withoutEffect(entry) : entry;
    for (const id of followed) this.tips.delete(id);
    this.tips.add(entry.id);
    this.inFile.push(effective);
    if (this.tips.size > 1) this.ordered = undefined;
    else if (this.ordered !== this.inFile) this.ordered?.push(effective);
    this.places.set(entry.id, { entry, end });
  }

  /** The lines of a copy that are not here. */
  findMissing(copy: SessionContent): object[] {
    const known = new Set(this.lines.map(keyOf));
    return copy.lines.filter((line) => !isHeader(line) && !known.has(keyOf(line)));
  }

  /** A merge can write the same line twice, for example when two computers do it at the same moment. */
  private isRepeated(entry: SessionEntry): boolean {
    const known = this.getEntry(entry.id);
    return known !== undefined && isDeepStrictEqual(known, entry);
  }

  /** The tips of the branches that this entry continues. */
  private tipsBefore({ parentId, joinedIds }: SessionEntry): string[] {
    // A parent that is missing was on a damaged line, after the entry before this one.
    const isKnown = parentId === null || this.places.has(parentId);
    const parent = isKnown ? parentId : this.inFile.at(-1)?.id;
    return [parent ?? '', ...textList(joinedIds)].filter((id) => this.tips.has(id));
  }
}

/** Keeps the place of an entry, because later ones name it as their parent. */
const withoutEffect = ({ id, parentId, timestamp, joinedIds }: SessionEntry): SessionEntry => ({
  type: 'custom',
  customType: 'without_effect',
  id,
  parentId,
  timestamp,
  ...(joinedIds && { joinedIds }),
  data: null,
});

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
