import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { errorOf, FAILURES } from '../../shared/failures';
import { fileTime } from '../../shared/file-time';
import { tryTo } from '../../shared/values';
import { fileIdentity, isFolderEmpty, writeFileAtomicSync } from '../files';
import { appendDurably } from './append-durably';
import { buildContext, pathTo } from './context';
import type {
  Compaction,
  SessionEntry,
  SessionHeaderEntry,
  SessionInfoEntry,
  StoredMessage,
} from './entries';
import { newSessionId } from './ids';
import { saveLater } from './save-later';
import { readSessionContent, readSessionContentSync, SessionContent } from './session-content';

const FORMAT_VERSION = 3;

type Envelope = Pick<SessionEntry, 'id' | 'parentId' | 'timestamp'>;

type NewEntry = SessionEntry extends infer Entry
  ? Entry extends SessionEntry
    ? Omit<Entry, keyof Envelope>
    : never
  : never;

/**
 * One session on disk. Entries are only ever added: `append…` does so in memory, and `persist` writes what is new to
 * the end of the file.
 */
export class SessionFile {
  /** The file was deleted and must not be written again. */
  isRemoved = false;
  private unsaved = '';
  /** Set from `moveLeaf` until the next entry; the leaf is the newest entry otherwise. */
  private movedLeaf: string | null | undefined;
  private wasLeafMoved = false;
  /** Sync services replace the whole file. */
  private identity: string | undefined;

  private constructor(
    readonly path: string,
    /** The folder that the session works in now; the header keeps the one it was made in. */
    readonly cwd: string,
    readonly header: SessionHeaderEntry,
    private content: SessionContent | undefined,
  ) {}

  /** Nothing is written before the first `persist`. */
  static create(folder: string, cwd: string): SessionFile {
    const now = new Date();
    const timestamp = now.toISOString();
    const id = newSessionId(now);
    const header: SessionHeaderEntry = { type: 'session', version: FORMAT_VERSION, id, timestamp, cwd };
    const path = join(folder, `${fileTime(now)}_${id}.jsonl`);
    const content = new SessionContent();
    const session = new SessionFile(path, cwd, header, content);
    session.unsaved = content.append(header);
    return session;
  }

  static async open(path: string, cwd: string): Promise<SessionFile> {
    const content = await readSessionContent(path);
    if (!content.header) throw new Error(`Not a session file: ${path}`);
    return new SessionFile(path, cwd, content.header, content);
  }

  get id(): string {
    return this.header.id;
  }

  getEntries(): readonly SessionEntry[] {
    return this.loaded.entries;
  }

  getEntry(id: string): SessionEntry | undefined {
    return this.loaded.getEntry(id);
  }

  getLeafId(): string | null {
    if (this.movedLeaf !== undefined) return this.movedLeaf;
    return this.loaded.entries.at(-1)?.id ?? null;
  }

  getName(): string | undefined {
    return this.newestTitle()?.name;
  }

  /** `opened` holds the ids of compactions that are left out, so that the messages come in place of their summaries. */
  buildContext(opened?: ReadonlySet<string>): StoredMessage[] {
    const entries = this.getEntries();
    const path = this.wasLeafMoved ? pathTo(entries, this.getLeafId()) : entries;
    return buildContext(opened ? path.filter(({ id }) => !opened.has(id)) : path);
  }

  newEntryId(): string {
    return this.loaded.newEntryId();
  }

  appendMessage(message: StoredMessage): string {
    return this.append({ type: 'message', message });
  }

  appendName(name: string): string {
    return this.append({ type: 'session_info', name });
  }

  appendCompaction(compaction: Compaction): string {
    return this.append({ type: 'compaction', ...compaction });
  }

  appendCustom(customType: string, data: unknown, envelope?: Envelope): string {
    return this.append({ type: 'custom', customType, data }, envelope);
  }

  /** An envelope that follows from the newest entry: two computers that add the same entry write the same line. */
  sharedEnvelope(purpose: string): Envelope {
    const parentId = this.getLeafId();
    const id = createHash('sha256').update(`${purpose} ${parentId}`).digest('hex').slice(0, 8);
    const { timestamp } = this.getEntry(parentId ?? '') ?? this.header;
    return { id, parentId, timestamp };
  }

  /** Sets the parent of the next entry, which starts a new branch there; null makes it a root. */
  moveLeaf(entryId: string | null): void {
    this.movedLeaf = entryId;
    this.wasLeafMoved = true;
  }

  /** The file size in bytes, including what is not written yet. */
  get size(): number {
    return this.loaded.size;
  }

  /** The number of bytes between the end of an entry's line and the end of the file. */
  bytesAfter(entryId: string): number {
    return this.loaded.bytesAfter(entryId);
  }

  /**
   * Writes everything that was appended to disk (with fsync). When it throws, that is tried again every few seconds, and by
   * the next call.
   */
  persist(): void {
    if (this.isRemoved) return;
    try {
      if (this.identity !== undefined && this.identity !== fileIdentity(this.path)) this.addMissingLines();
      if (!appendDurably(this.path, this.unsaved)) this.writeWhole();
    } catch (error) {
      if (this.unsaved) this.prepareRetry();
      throw error;
    }
    this.unsaved = '';
    this.identity = fileIdentity(this.path);
  }

  /** Also when it must not be saved any more. */
  get isSaved(): boolean {
    return !this.unsaved || this.isRemoved;
  }

  private prepareRetry(): void {
    // A disk that went away during the write may have kept some of the lines.
    if (tryTo(() => statSync(this.path).size) !== this.savedSize) this.identity = 'unknown';
    // A conversation that could not even be begun would appear in the list, empty.
    if (this.getEntries().some(({ type }) => type === 'message')) saveLater(this);
  }

  /**
   * During an answer a sync service may put the file of another computer in the place of this one. That lacks the question
   * and the calls of tools, which the next entries continue.
   */
  private addMissingLines(): void {
    if (!existsSync(this.path)) return;
    const missing = this.loaded.linesMissingIn(readSessionContentSync(this.path));
    this.unsaved = missing.map((line) => `${JSON.stringify(line)}\n`).join('');
  }

  /**
   * Writes what could not be saved, because the folder was moved away, to the same file in its new place. A copy that is
   * older or has gone on by itself has another size and stays as it is.
   */
  persistMoved(folder: string): void {
    if (this.isSaved || existsSync(this.path)) return;
    const path = join(folder, basename(this.path));
    if (statSync(path, { throwIfNoEntry: false })?.size !== this.savedSize) return;
    if (appendDurably(path, this.unsaved)) this.unsaved = '';
  }

  /** Reads the entries again after `unload`, without blocking the main thread. */
  async load(): Promise<void> {
    if (this.content) return;
    const content = await readSessionContent(this.path);
    this.content ??= content; // race condition: a synchronous read may have come first, with new entries since
  }

  /** Reads the file again when another process, or a sync service, has written to it. */
  async refresh(): Promise<void> {
    const known = this.content;
    const size = known?.size;
    if (!known || this.unsaved || this.isRemoved) return;
    // Its disk is away, or a folder above it was renamed: `persist` reports that, and `persistMoved` saves the rest later.
    if (!existsSync(dirname(this.path))) return;
    const [before, identity] = [this.identity, fileIdentity(this.path)];
    this.identity = identity;
    const isSameFile = before === undefined || before === identity;
    if (isSameFile && size === (statSync(this.path, { throwIfNoEntry: false })?.size ?? size)) return;
    const content = await readSessionContent(this.path);
    const isUnchanged = this.content === known && known.size === size; // nothing was appended during the read
    if (isUnchanged && content.header?.id === this.id) this.content = content;
  }

  /** Frees the memory of the entries; they are read from the file again when they are needed. */
  unload(): void {
    const isWhollyOnDisk = !this.unsaved && this.movedLeaf === undefined;
    if (isWhollyOnDisk) this.content = undefined;
  }

  /** Keeps the session in memory only from now on, for callers that still hold it. */
  stopWriting(): void {
    this.content ??= new SessionContent();
    this.isRemoved = true;
  }

  private get savedSize(): number {
    return this.size - Buffer.byteLength(this.unsaved);
  }

  private get loaded(): SessionContent {
    return (this.content ??= readSessionContentSync(this.path));
  }

  private newestTitle(): SessionInfoEntry | undefined {
    return this.loaded.entries.findLast((entry) => entry.type === 'session_info');
  }

  private append(entry: NewEntry, envelope = this.newEnvelope()): string {
    const { type, ...fields } = entry;
    // The order of the fields matters: `roleAtGlance` recognises a message by the start of its line.
    this.unsaved += this.loaded.append({ type, ...envelope, ...fields });
    this.movedLeaf = undefined;
    return envelope.id;
  }

  private newEnvelope(): Envelope {
    return { id: this.newEntryId(), parentId: this.getLeafId(), timestamp: new Date().toISOString() };
  }

  /** For a session that has no file yet, or whose file has been lost. */
  private writeWhole(): void {
    // When a disk was unplugged, its folder must not be created again at the same path. A mount point stays as an empty
    // folder, and what is written there is hidden when the disk comes back.
    if (!existsSync(dirname(this.path)) && isFolderEmpty(this.cwd))
      throw errorOf(FAILURES.vaultMissing, { path: this.cwd });
    mkdirSync(dirname(this.path), { recursive: true });
    writeFileAtomicSync(this.path, this.loaded.lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  }
}
