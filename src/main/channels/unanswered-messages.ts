import { readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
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
 * a crash the next start reads here whom to tell that no answer will come.
 */
export class UnansweredMessages {
  private readonly file: string;
  private readonly messages: Set<InboundMessage>;
  /** Left by a killed process, and not told yet. */
  private leftovers: InboundMessage[];
  private readonly enqueueWrite = createTaskQueue();

  constructor(private readonly vaultPath: string) {
    this.file = join(vaultPath, '.marigrove', 'channels', 'unanswered.json');
    this.leftovers = readMessages(this.file);
    this.messages = new Set(this.leftovers);
  }

  /** Returns what to call when the message is answered. */
  add({ attachments: _files, ...message }: InboundMessage): () => Promise<void> {
    this.messages.add(message);
    void this.save();
    return () => this.remove(message);
  }

  remove(message: InboundMessage): Promise<void> {
    this.messages.delete(message);
    return this.save();
  }

  /** Gives each of them once. They stay in the file until they are removed. */
  takeLeftovers(platform: ChannelPlatform): InboundMessage[] {
    const taken = this.leftovers.filter((message) => message.platform === platform);
    this.leftovers = this.leftovers.filter((message) => message.platform !== platform);
    return taken;
  }

  /** Never fails: without the file, a crash only goes untold. */
  private save(): Promise<void> {
    const write = async () => {
      if (this.messages.size === 0) return rm(this.file, { force: true });
      makeFolder(dirname(this.file), this.vaultPath);
      return writeFileAtomic(this.file, JSON.stringify([...this.messages]), { mode: 0o600 });
    };
    return this.enqueueWrite(write).catch((error) =>
      log.scope('channels').error('Unanswered messages are not saved:', error),
    );
  }
}

function readMessages(file: string): InboundMessage[] {
  const stored: unknown = tryTo(() => JSON.parse(readFileSync(file, 'utf8')));
  const isMessage = (value: unknown): value is InboundMessage =>
    isRecord(value) && typeof value.chatId === 'string' && isRecord(value.raw);
  return Array.isArray(stored) ? stored.filter(isMessage) : [];
}
