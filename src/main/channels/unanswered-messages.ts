import { readFileSync } from 'node:fs';
import { access, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { writeFileAtomic } from '../../platform/files';
import { createTaskQueue } from '../../shared/task-queue';
import type { ChannelPlatform } from '../../shared/types/im-channels';
import { isRecord, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { makeFolder } from '../vault/files/vault-folder';
import type { InboundMessage } from './types';

/**
 * The messages that wait for their answer, in a file of the vault. Platforms do not deliver them a second time, so after
 * a crash the next start reads here which answers to send and which messages to answer.
 */
export class UnansweredMessages {
  private readonly file: string;
  /** With what is left to send of the answer; undefined until somebody works on it. */
  private readonly answers: Map<InboundMessage, string | undefined>;
  /** Nobody works on these: a killed process has left them, or their answer could not be sent. */
  private readonly owed: Set<InboundMessage>;
  private readonly enqueueWrite = createTaskQueue();
  /** The last change could not be written, e.g. because the disk was away. */
  private isOutdated = false;

  constructor(private readonly vaultPath: string) {
    this.file = join(vaultPath, '.marigrove', 'channels', 'unanswered.json');
    this.answers = new Map(readMessages(this.file));
    this.owed = new Set(this.answers.keys());
  }

  /** Resolves when the message is on disk. */
  add(message: InboundMessage): Promise<void> {
    this.answers.set(message, undefined);
    return this.save();
  }

  /** Resolves when all changes so far are on disk. Writes again what could not be written. */
  saved(): Promise<void> {
    return this.isOutdated ? this.save() : this.enqueueWrite(() => {});
  }

  /** Keeps an answer until it has arrived, so that it is never asked for a second time. */
  keepAnswer(message: InboundMessage, answer: string): Promise<void> {
    this.answers.set(message, answer);
    return this.save();
  }

  remove(message: InboundMessage): Promise<void> {
    this.answers.delete(message);
    return this.save();
  }

  /** Its answer could not be sent. */
  postpone(message: InboundMessage): void {
    this.owed.add(message);
  }

  owedTo(platform: ChannelPlatform): InboundMessage[] {
    return [...this.owed].filter((message) => message.platform === platform);
  }

  /** Gives each message to one caller only. It stays in the file until it is removed. */
  takeOwed(platform: ChannelPlatform): { message: InboundMessage; answer?: string } | undefined {
    const [message] = this.owedTo(platform);
    if (!message) return undefined;
    this.owed.delete(message);
    return { message, answer: this.answers.get(message) };
  }

  /** Never fails: without the file, a crash only goes untold. */
  private save(): Promise<void> {
    const write = async () => {
      await access(this.vaultPath); // the file may be on a disk that is away
      if (this.answers.size === 0) return rm(this.file, { force: true });
      makeFolder(dirname(this.file), this.vaultPath);
      const stored = [...this.answers].map(([{ attachments: _files, ...message }, answer]) => {
        return { ...message, answer };
      });
      return writeFileAtomic(this.file, JSON.stringify(stored), { mode: 0o600 });
    };
    return this.enqueueWrite(write).then(
      () => void (this.isOutdated = false),
      (error) => {
        this.isOutdated = true;
        log.scope('channels').error('Unanswered messages are not saved:', error);
      },
    );
  }
}

function readMessages(file: string): [InboundMessage, string | undefined][] {
  const stored: unknown = tryTo(() => JSON.parse(readFileSync(file, 'utf8')));
  const isMessage = (value: unknown): value is InboundMessage & { answer?: unknown } =>
    isRecord(value) && typeof value.chatId === 'string' && isRecord(value.raw);
  if (!Array.isArray(stored)) return [];
  return stored
    .filter(isMessage)
    .map(({ answer, ...message }) => [message, typeof answer === 'string' ? answer : undefined]);
}
