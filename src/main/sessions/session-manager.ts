import { realpathSync, statSync } from 'node:fs';
import { dirname, isAbsolute, relative, resolve } from 'node:path';

import {
  createSession,
  listSessions,
  openSession,
  sessionPaths,
  type SessionCustomEntry,
  type SessionEntry,
  type SessionFile,
  type SessionMessageEntry,
  type StoredMessage,
  type StoredRole,
} from '../../platform/session-files';
import type { StoredCompaction } from '../../shared/types/compaction';
import type {
  Conversation,
  MessageSnapshot,
  SessionFileInfo,
  SessionMeta,
} from '../../shared/types/conversations';
import { isRecord, numberOr, optionalText, textList, textOr, tryTo } from '../../shared/values';
import { makeFolder } from '../vault/files/vault-folder';
import { withSlashes } from '../vault/files/vault-path';
import { sessionsDirOf } from './data-folders';
import { mapSessionToConversation } from './restore-conversation';
import { pathsWithId } from './session-paths';
import {
  isMessageImages,
  isSessionMeta,
  isSteer,
  type LastRealUsage,
  type SentFiles,
  type SessionMetaEntry,
  type SteerEntry,
} from './session-records';
import { countSessionMessages, readLastSessionMeta, readSessionHeader } from './session-scans';
import { LARGE_FILE_THRESHOLD, readSessionSummary } from './session-summary';

/**
 * Title and metadata are written again when they are further than this from the end of a large file, in bytes, because
 * summaries read only its end.
 */
const MAX_STATE_DISTANCE = 48 * 1024;

/** In place of a digest. */
const FORGOTTEN = 'forgotten';

const FLAT_ROLES = ['user', 'assistant', 'system', 'tool'] as const;

export interface FlatMessage {
  id: string;
  role: (typeof FLAT_ROLES)[number];
  content: string;
  timestamp: number;
  toolName?: string;
  toolCallId?: string;
}

/**
 * One conversation. Appended entries are on disk when the call returns, except for a compaction, after which the caller
 * has to call `persist`. It has no state of its own, so that all managers of one file agree.
 */
export class MarigroveSessionManager {
  private constructor(
    private readonly session: SessionFile,
    private readonly vaultPath: string,
  ) {}

  /** The file is created by the first change or by `persist`. */
  static async create(vaultPath: string): Promise<MarigroveSessionManager> {
    const folder = sessionsDirOf(vaultPath);
    makeFolder(folder, vaultPath);
    return new MarigroveSessionManager(createSession(folder, vaultPath), vaultPath);
  }

  static async open(path: string, vaultPath: string): Promise<MarigroveSessionManager> {
    return new MarigroveSessionManager(await openSession(path, vaultPath), vaultPath);
  }

  /** The session that changed last, or a new one. */
  static async continueRecent(vaultPath: string): Promise<MarigroveSessionManager> {
    const sessions = sessionPaths(sessionsDirOf(vaultPath)).map((path) => ({
      path,
      changedAt: statSync(path).mtimeMs,
    }));
    sessions.sort((a, b) => b.changedAt - a.changedAt);
    for (const { path } of sessions) {
      const id = readSessionSummary(path)?.id;
      if (id === undefined) continue;
      const own = pathsWithId(id, sessionsDirOf(vaultPath)).find(readSessionSummary); // `path` may be a copy of it
      return this.open(own ?? path, vaultPath);
    }
    return this.create(vaultPath);
  }

  /** Slow, because it reads every file completely. `listSessionsFromJsonl` is much faster for the conversation list. */
  static list(vaultPath: string): Promise<SessionFileInfo[]> {
    return listSessions(sessionsDirOf(vaultPath));
  }

  static readonly readSessionSummary = readSessionSummary;
  static readonly readSessionHeader = readSessionHeader;
  static readonly readLastSessionMeta = readLastSessionMeta;
  static readonly countMessages = countSessionMessages;

  getVaultPath(): string {
    return this.vaultPath;
  }

  getSessionFile(): string {
    return this.session.path;
  }

  getSessionDir(): string {
    return dirname(this.session.path);
  }

  getCwd(): string {
    return this.session.cwd;
  }

  getSessionId(): string {
    return this.session.id;
  }

  getLeafId(): string | null {
    return this.session.getLeafId();
  }

  getEntry(id: string): SessionEntry | undefined {
    return this.session.getEntry(id);
  }

  getEntries(): readonly SessionEntry[] {
    return this.session.getEntries();
  }

  getSessionName(): string | undefined {
    return this.session.getName();
  }

  /** Messages of every role, tool results included. */
  getMessageCount(): number {
    return this.getEntries().filter((entry) => entry.type === 'message').length;
  }

  getHeader() {
    const { version = 1, id, timestamp, cwd } = this.session.header;
    return { type: 'session' as const, version, id, timestamp, parentId: null, vaultPath: cwd };
  }

  getFirstMessage(): string | null {
    const first = this.getEntries().find(isQuestion);
    if (!first) return null;
    const { content } = first.message;
    return typeof content === 'string' ? content : (JSON.stringify(content) ?? null);
  }

  /** The messages as plain text, without tool results and summaries. Content blocks count as empty text. */
  getMessages(): FlatMessage[] {
    return this.getEntries().flatMap((entry) => {
      if (entry.type !== 'message') return [];
      const { content, toolName, toolCallId } = entry.message;
      const role = FLAT_ROLES.find((flat) => flat === entry.message.role);
      if (!role) return [];
      const timestamp = Date.parse(entry.timestamp);
      return { id: entry.id, role, content: textOr(content, ''), timestamp, toolName, toolCallId };
    });
  }

  getLatestCompaction(): StoredCompaction | null {
    const newest = this.getEntries().findLast((entry) => entry.type === 'compaction');
    if (newest?.type !== 'compaction') return null;
    const { summary, firstKeptEntryId, tokensBefore } = newest;
    return { summary, firstKeptEntryId, tokensBefore };
  }

  /**
   * Null after a compaction until the next answer, because the earlier token count does not apply to the new context.
   */
  getLastRealUsage(): LastRealUsage | null {
    const newest = this.getEntries().findLast(
      (entry) =>
        entry.type === 'compaction' ||
        (isCustom(entry, 'last_real_usage') &&
          isRecord(entry.data) &&
          typeof entry.data.inputTokens === 'number'),
    );
    if (!newest || !isCustom(newest, 'last_real_usage') || !isRecord(newest.data)) return null;
    const { inputTokens, totalTokens, providerId, modelId, timestamp } = newest.data;
    const input = numberOr(inputTokens, 0);
    return {
      inputTokens: input,
      totalTokens: numberOr(totalTokens, input),
      ...(typeof providerId === 'string' && { providerId }),
      modelId: textOr(modelId, ''),
      timestamp: textOr(timestamp, newest.timestamp),
    };
  }

  getLastSessionMeta(): SessionMetaEntry | null {
    const data = this.newestMeta()?.data;
    return isSessionMeta(data) ? data : null;
  }

  getSteerEntries(): SteerEntry[] {
    return this.getEntries().flatMap((entry) =>
      isCustom(entry, 'steer') && isSteer(entry.data) ? [entry.data] : [],
    );
  }

  toConversation(title?: string): Conversation {
    const { header, id } = this.session;
    return mapSessionToConversation(this.getEntries(), header, id, this.getSessionName(), title);
  }

  /**
   * The context for the model. After a compaction it begins with a message of the role "compactionSummary", except for those
   * in `opened`, by the ids of their entries.
   */
  buildSessionContext(opened?: ReadonlySet<string>): { messages: StoredMessage[] } {
    return { messages: this.session.buildContext(opened) };
  }

  /** The last message while it is a question on which no work was done: it is no part of the history yet. */
  findNewQuestion(): StoredMessage | undefined {
    const last = this.getEntries().findLast(({ type }) => type === 'message');
    return last && isQuestion(last) ? last.message : undefined;
  }

  /** The files that were sent with each message. */
  getSentFiles(): Map<StoredMessage, SentFiles> {
    const sent = new Map<StoredMessage, SentFiles>();
    for (const entry of this.getEntries()) {
      if (entry.type !== 'custom' || !isMessageImages(entry.data)) continue;
      const { messageId, images, files } = entry.data;
      const message = this.getEntry(messageId);
      if (message?.type === 'message') sent.set(message.message, { images, files: textList(files) });
    }
    return sent;
  }

  appendUserMessage(content: string, { images = [], files = [] }: SentFiles = {}): string {
    const messageId = this.session.appendMessage({ role: 'user', content, timestamp: Date.now() });
    if (images.length + files.length > 0) {
      const measured = images.map((image) => ({ ...image, size: sizeOf(image.path) }));
      this.addRecord('message_images', { messageId, images: measured, files });
    }
    return this.saved(messageId);
  }

  appendAssistantMessage(
    content: readonly object[],
    usage?: StoredMessage['usage'],
    model?: { provider?: string; modelId?: string; endpoint?: string },
    stopReason?: 'aborted' | 'error',
  ): string {
    const { provider = '', modelId = '', endpoint } = model ?? {};
    return this.appendStored({
      role: 'assistant',
      content,
      ...(usage && { usage }),
      ...(model && { api: provider, provider, model: modelId, endpoint }),
      ...(stopReason && { stopReason }),
    });
  }

  appendToolResult(
    toolCallId: string,
    toolName: string,
    content: string | readonly object[],
    isError = false,
    details?: unknown,
  ): string {
    const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content;
    return this.appendStored({ role: 'toolResult', toolCallId, toolName, content: blocks, details, isError });
  }

  appendMessage(role: StoredRole, content: unknown, toolName?: string, toolCallId?: string): string {
    return this.appendStored({ role, content, toolName, toolCallId });
  }

  setSessionName(name: string): string {
    return this.saved(this.session.appendName(name));
  }

  /**
   * Merges the changes into the metadata; undefined removes a field. Every record contains all metadata, so that only
   * the newest one has to be read.
   */
  appendSessionMeta(changes: SessionMeta): string {
    return this.saved(this.addMeta(changes));
  }

  /**
   * Archives a conversation that nobody uses any more. The record follows from what is in the file: two computers that
   * archive it write the same line, and a sync service finds no conflict.
   */
  archive(): void {
    const record = { ...this.session.sharedEnvelope('archived'), ...this.getMeta(), archived: true };
    const envelope = this.session.sharedEnvelope('archive');
    this.session.appendCustom('session_meta', { type: 'session_meta', ...record }, envelope);
    this.persist();
  }

  appendMessageSnapshot(snapshot: MessageSnapshot): string {
    return this.saved(this.addRecord('message_snapshot', snapshot));
  }

  appendSteer(fromEntryId: string, reason: string): string {
    return this.saved(this.addRecord('steer', { fromEntryId, reason }));
  }

  appendRealUsage(usage: Omit<LastRealUsage, 'timestamp'>): string {
    const record: LastRealUsage = { ...usage, timestamp: new Date().toISOString() };
    return this.saved(this.session.appendCustom('last_real_usage', record));
  }

  /** To be followed by `persist`. */
  appendCompaction(
    summary: string,
    firstKeptEntryId: string,
    tokensBefore: number,
    details?: unknown,
  ): string {
    return this.session.appendCompaction({ summary, firstKeptEntryId, tokensBefore, details });
  }

  /** The working directory of the conversation's shell, if it was ever moved. */
  getShellFolder(): string | undefined {
    const newest = this.getEntries().findLast((entry) => isCustom(entry, 'shell_folder'));
    const folder = newest?.type === 'custom' && isRecord(newest.data) ? newest.data.folder : undefined;
    return typeof folder === 'string' ? resolve(this.vaultPath, folder) : undefined;
  }

  setShellFolder(path: string): void {
    this.saved(this.session.appendCustom('shell_folder', { folder: this.storedPathOf(path) }));
  }

  /**
   * The digest of a file as the conversation last read or wrote it. None fits once the model no longer gets the message that has
   * brought the text: a summary has taken its place, or the note was attached to an earlier question.
   */
  getSeenDigest(path: string): string | undefined {
    const file = withSlashes(this.storedPathOf(path));
    const entries = this.getEntries();
    const at = entries.findLastIndex(
      (entry) => isCustom(entry, 'seen_file') && isRecord(entry.data) && entry.data.file === file,
    );
    const newest = entries[at];
    const data = newest?.type === 'custom' && isRecord(newest.data) ? newest.data : {};
    const digest = optionalText(data.digest);
    const isAskedAnew = data.how === 'attached' && entries.slice(at).some(isQuestion);
    const isSummarised = entries.slice(at, this.findFirstKept()).some(({ type }) => type === 'message');
    return digest && (isAskedAnew || isSummarised) ? FORGOTTEN : digest;
  }

  /** The place of the first entry that the newest summary has left; 0 without one. */
  private findFirstKept(): number {
    const entries = this.getEntries();
    const at = entries.findLastIndex(({ type }) => type === 'compaction');
    const firstKept = entries.findIndex(({ id }) => id === this.getLatestCompaction()?.firstKeptEntryId);
    return Math.max(firstKept < 0 ? at : firstKept, 0);
  }

  /** Goes to the disk with the next entry, which holds what the model got to read. */
  setSeenDigest(path: string, digest: string, how?: 'attached'): void {
    this.session.appendCustom('seen_file', { file: withSlashes(this.storedPathOf(path)), digest, how });
  }

  branch(entryId: string): void {
    this.session.moveLeaf(entryId);
  }

  resetLeaf(): void {
    this.session.moveLeaf(null);
  }

  /** Writes what is not on disk yet. After the conversation was deleted it does nothing. */
  persist(): void {
    this.keepStateNearEnd();
    this.session.persist();
  }

  /** Relative to the vault, because a copy of the vault has folders of its own. */
  private storedPathOf(path: string): string {
    const inVault = [this.vaultPath, tryTo(() => realpathSync(this.vaultPath)) ?? this.vaultPath]
      .map((vault) => relative(vault, path))
      .find((inside) => !inside.startsWith('..') && !isAbsolute(inside));
    return inVault ?? path;
  }

  private appendStored(message: StoredMessage): string {
    return this.saved(this.session.appendMessage({ ...message, timestamp: Date.now() }));
  }

  private saved(entryId: string): string {
    this.persist();
    return entryId;
  }

  private addRecord(type: string, fields: object): string {
    const record = {
      type,
      id: this.session.newEntryId(),
      parentId: this.session.getLeafId(),
      timestamp: new Date().toISOString(),
    };
    return this.session.appendCustom(type, { ...record, ...fields });
  }

  private addMeta(changes: SessionMeta): string {
    return this.addRecord('session_meta', { ...this.getMeta(), ...changes });
  }

  private getMeta(): SessionMeta {
    const {
      type: _type,
      id: _id,
      parentId: _parentId,
      timestamp: _timestamp,
      ...meta
    } = this.getLastSessionMeta() ?? {};
    return meta;
  }

  private newestMeta(): SessionCustomEntry | undefined {
    return this.getEntries().findLast(
      (entry): entry is SessionCustomEntry => isCustom(entry, 'session_meta') && isSessionMeta(entry.data),
    );
  }

  private keepStateNearEnd(): void {
    if (this.session.size <= LARGE_FILE_THRESHOLD) return;
    const isFar = (entry: SessionEntry) => this.session.bytesAfter(entry.id) > MAX_STATE_DISTANCE;
    const title = this.getEntries().findLast((entry) => entry.type === 'session_info');
    if (title && isFar(title)) this.session.appendName(title.name);
    const meta = this.newestMeta();
    if (meta && isFar(meta)) this.addMeta({});
  }
}

const isCustom = (entry: SessionEntry, customType: string): entry is SessionCustomEntry =>
  entry.type === 'custom' && entry.customType === customType;

const isQuestion = (entry: SessionEntry): entry is SessionMessageEntry =>
  entry.type === 'message' && entry.message.role === 'user';

const sizeOf = (path: string): number | undefined =>
  tryTo(() => statSync(path, { throwIfNoEntry: false })?.size);
