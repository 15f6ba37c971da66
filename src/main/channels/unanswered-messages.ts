import type { ChannelPlatform } from '../../shared/types/im-channels';
import { isRecord } from '../../shared/values';
import { ownFile } from '../own-file';
import type { InboundMessage } from './types';

/**
 * In the program's own folder, and not in a vault: the agent obeys these messages without being asked, so whoever gives a
 * vault away could give orders with it.
 */
const file = ownFile('unanswered-messages.json', 'Unanswered messages');

/**
 * The messages that wait for their answer. Platforms do not deliver them a second time, so after a crash the next start
 * reads here which answers to send and which messages to answer. They are of all vaults: whichever is open, an answer is
 * the same, and a message that nobody has worked on is answered as one that arrives now.
 */
export class UnansweredMessages {
  /** With what is left to send of the answer; undefined until somebody works on it. */
  private readonly answers = new Map(readMessages());
  /** Nobody works on these: a killed process has left them, or their answer could not be sent. */
  private readonly owed = new Set(this.answers.keys());

  /** Resolves when the message is on disk, however often it is called. */
  add(message: InboundMessage): Promise<void> {
    return this.answers.has(message) ? file.whenWritten() : this.set(message, undefined);
  }

  /** Keeps an answer until it has arrived, so that it is never asked for a second time. */
  keepAnswer(message: InboundMessage, answer: string): Promise<void> {
    return this.set(message, answer);
  }

  /** Nobody has worked on it after all. */
  forgetAnswer(message: InboundMessage): Promise<void> {
    return this.set(message, undefined);
  }

  remove(message: InboundMessage): Promise<void> {
    this.answers.delete(message);
    this.owed.delete(message);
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

  private set(message: InboundMessage, answer: string | undefined): Promise<void> {
    this.answers.set(message, answer);
    return this.save();
  }

  private save(): Promise<void> {
    const stored = Array.from(this.answers, ([{ attachments: _files, ...message }, answer]) => {
      return { ...message, answer };
    });
    file.write({ messages: stored });
    return file.whenWritten();
  }
}

function readMessages(): [InboundMessage, string | undefined][] {
  const { messages } = file.read();
  const isMessage = (value: unknown): value is InboundMessage & { answer?: unknown } =>
    isRecord(value) && typeof value.chatId === 'string' && isRecord(value.raw);
  if (!Array.isArray(messages)) return [];
  return messages
    .filter(isMessage)
    .map(({ answer, ...message }) => [message, typeof answer === 'string' ? answer : undefined]);
}
