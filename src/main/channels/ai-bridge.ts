import { NEVER, startStopwatch } from '../../shared/stopwatch';
import { createKeyedQueue, createTaskQueue } from '../../shared/task-queue';
import type { ChannelPlatform } from '../../shared/types/im-channels';
import { setChoiceOptions } from './choice-registry';
import { INTERRUPTED, sayInterrupted } from './interrupted';
import { parseChoices } from './message-format';
import type { InboundMessage, InlineKeyboard, MessageTarget, OutboundMessage, Reaction } from './types';

export interface ResponderInput extends InboundMessage {
  /** The conversation from `findConversation`. */
  sessionId?: string;
}

/** Produces the answer to a message, e.g. with the agent. */
export interface AIResponder {
  /** Id of the queue in which the message waits for its answer. By default, each chat has one queue. */
  findConversation?(input: ResponderInput): Promise<string | undefined>;
  /**
   * Waits for `onBegun` before the work that must not be done a second time. After the answer it may go on with a goal:
   * `onGoalPursued` gets what the chat is to be told at its end, which may be nothing.
   */
  respond(
    input: ResponderInput,
    onDelta: (delta: string) => void,
    onBegun?: () => Promise<void>,
    onGoalPursued?: (end: Promise<string>) => void,
  ): Promise<string>;
}

/** Thrown by a responder that was aborted. The partial answer is sent, and the message gets no "done" reaction. */
export class AnswerInterrupted extends Error {
  constructor(readonly text: string) {
    super('The answer was interrupted');
  }
}

/** Thrown by a responder that has not begun, because the program quits. The next start answers the message. */
export class AnswerPostponed extends Error {}

/** Stores an answer, or what is left of it, until it is sent. */
export type KeepAnswer = (text: string) => Promise<void>;

export interface AIBridgeOptions {
  /** Called for every message, so that a change takes effect with the next one. */
  responderFactory: () => AIResponder;
  /** Resolves with the platform's id of the first message sent. */
  send: (platform: ChannelPlatform, message: OutboundMessage) => Promise<string | undefined>;
  editMessage?: (
    platform: ChannelPlatform,
    target: MessageTarget,
    message: OutboundMessage,
    finalize: boolean,
  ) => Promise<string | undefined>;
  react?: (platform: ChannelPlatform, target: MessageTarget, reaction: Reaction) => Promise<void>;
  typing?: (platform: ChannelPlatform, target: MessageTarget) => Promise<void>;
  /** Calls `send`, and keeps the text that it sends until that has arrived. */
  settle?: (message: InboundMessage, send: (keepAnswer?: KeepAnswer) => Promise<unknown>) => Promise<unknown>;
  /** Checks access again before the answer is written and before it is sent, because the list may have changed. */
  admits?: (message: InboundMessage) => boolean;
  /** "stream" shows the answer while it is being written. */
  replyMode?: 'batch' | 'stream';
  /** Size of the memory for deduplication: platforms may deliver a message twice. */
  maxSeen?: number;
}

/** Typing indicators disappear after 5 seconds unless they are renewed. */
export const TYPING_INTERVAL_MS = 4000;
export const MIN_FLUSH_MS = 100;

/** Handles inbound messages of all platforms: deduplication, queue, answer, reply and reactions. */
export class AIBridge {
  private readonly seen = new Set<string>();
  private readonly answerInTurn = createKeyedQueue();
  private readonly typingChats = new Map<string, { timer: NodeJS.Timeout; messages: number }>();

  constructor(private readonly options: AIBridgeOptions) {}

  /** Resolves when the reply was sent, or the message was a repetition. Rejects when there is no reply. */
  async handleInbound(m: InboundMessage, keepAnswer?: KeepAnswer): Promise<void> {
    if (this.isNew(m)) await this.reply(m, keepAnswer);
  }

  /** Asks for the answer to a message and sends it. */
  async reply(m: InboundMessage, keepAnswer?: KeepAnswer): Promise<void> {
    this.react(m, 'working');
    const stopTyping = this.showTyping(m.platform, targetOf(m));
    try {
      const isDone = await this.answer(m, stopTyping, keepAnswer);
      if (isDone) this.react(m, 'done');
    } finally {
      stopTyping();
    }
  }

  react(m: InboundMessage, reaction: Reaction): void {
    quietly(this.options.react?.(m.platform, targetOf(m), reaction));
  }

  /** Whether a message is delivered for the first time. Remembers it. */
  isNew({ platform, chatId, messageId }: InboundMessage): boolean {
    const key = `${platform}:${chatId}:${messageId}`;
    if (this.seen.has(key)) return false;
    this.seen.add(key);
    for (const oldest of this.seen) {
      if (this.seen.size <= (this.options.maxSeen ?? 2000)) break;
      this.seen.delete(oldest);
    }
    return true;
  }

  /** Clears the deduplication memory of a platform, because another bot numbers its messages from the start. */
  forgetDeliveries(platform: ChannelPlatform): void {
    for (const key of this.seen) if (key.startsWith(`${platform}:`)) this.seen.delete(key);
  }

  /** Renews one typing indicator for each chat, however many of its messages are queued. */
  private showTyping(platform: ChannelPlatform, target: MessageTarget): () => void {
    const { typing } = this.options;
    if (!typing) return () => {};
    const key = [platform, target.chatId, target.threadId].join(':');
    const show = () => quietly(typing(platform, target));
    const chat = this.typingChats.get(key) ?? { timer: setInterval(show, TYPING_INTERVAL_MS), messages: 0 };
    if (chat.messages === 0) show();
    chat.messages += 1;
    this.typingChats.set(key, chat);
    let isShown = true;
    return () => {
      if (!isShown) return;
      isShown = false;
      chat.messages -= 1;
      if (chat.messages > 0) return;
      clearInterval(chat.timer);
      this.typingChats.delete(key);
    };
  }

  /** Resolves with false when the answer is empty or was interrupted, or the sender has lost access. */
  private async answer(m: InboundMessage, stopTyping: () => void, keepAnswer?: KeepAnswer): Promise<boolean> {
    const { chatId, platform, threadId } = m;
    try {
      const responder = this.options.responderFactory();
      const sessionId = await responder.findConversation?.(m);
      const queue = sessionId ?? [platform, chatId, threadId].join(':');
      const onGoalPursued = (end: Promise<string>) => {
        const { settle = (_message, send) => send() } = this.options;
        const again = { ...m }; // or this text would replace the answer, which may still wait to be sent
        const tell = async (keep?: KeepAnswer) => {
          await keep?.(INTERRUPTED); // what the chat is told after a crash
          const text = await end;
          if (text.trim()) await this.answerInTurn(queue, () => this.deliver(again, text, keep));
        };
        quietly(settle(again, tell));
      };
      return await this.answerInTurn(queue, async () => {
        if (!this.admits(m)) return false;
        const onBegun = async () => keepAnswer?.(INTERRUPTED); // what the chat is told after a crash
        const respond: Respond = (onDelta) =>
          responder.respond({ ...m, sessionId }, onDelta, onBegun, onGoalPursued);
        if (this.options.replyMode === 'stream') return this.streamReply(m, respond, stopTyping);
        const reply = await respond(() => {});
        stopTyping();
        return this.deliver(m, reply, keepAnswer);
      });
    } catch (error) {
      if (!(error instanceof AnswerInterrupted)) throw error;
      stopTyping();
      await this.deliver(m, parseChoices(error.text).body, keepAnswer);
      return false;
    }
  }

  private admits(m: InboundMessage): boolean {
    return this.options.admits?.(m) !== false;
  }

  /** Sends an answer. Resolves with whether there was something to read in it, and somebody who may read it. */
  async deliver(m: InboundMessage, reply: string, keepAnswer?: KeepAnswer): Promise<boolean> {
    if (!this.admits(m)) return false;
    await keepAnswer?.(reply);
    const { body, choices } = parseChoices(sayInterrupted(reply));
    const rememberChoices = (id: string | undefined) => {
      if (id && choices.length > 0) setChoiceOptions(id, choices, m.chatId);
    };
    const message = replyTo(m, body.trim() && body, choices);
    if (keepAnswer) {
      message.onPartSent = (firstId, rest) => {
        rememberChoices(firstId);
        return keepAnswer(rest);
      };
    }
    rememberChoices(await this.options.send(m.platform, message));
    return body.trim() !== '' || choices.length > 0;
  }

  /** Unused: every chat app gets its answer whole, in one message. */
  private async streamReply(m: InboundMessage, respond: Respond, stopTyping: () => void): Promise<boolean> {
    const { send, editMessage } = this.options;
    const inOrder = createTaskQueue();
    let text = '';
    let sentId: string | undefined;
    let sinceShown = NEVER;

    const edit = async (message: OutboundMessage, isLast: boolean): Promise<string | undefined> => {
      if (!sentId || !editMessage) return undefined;
      const target = { chatId: m.chatId, messageId: sentId, threadId: m.threadId };
      const editedId = await editMessage(m.platform, target, message, isLast).catch(() => undefined);
      if (editedId) sentId = editedId;
      return editedId;
    };
    const show = (frame: string, isLast: boolean) =>
      inOrder(async () => {
        if (!frame || (!isLast && sinceShown() < MIN_FLUSH_MS)) return;
        sinceShown = startStopwatch();
        const message = replyTo(m, frame);
        if (!(await edit(message, isLast))) sentId = (await send(m.platform, message)) ?? sentId;
      });

    const reply = await respond((delta) => {
      stopTyping();
      text += delta;
      show(text, false).catch(() => {}); // the last frame has the whole text
    });
    const { body, choices } = parseChoices(text || reply);
    await show(body, true);
    const id = choices.length > 0 && (await edit(replyTo(m, body, choices), true));
    if (id) setChoiceOptions(id, choices, m.chatId);
    return body.trim() !== '' || choices.length > 0;
  }
}

const targetOf = ({ chatId, messageId, threadId }: InboundMessage): MessageTarget => ({
  chatId,
  messageId,
  threadId,
});

type Respond = (onDelta: (delta: string) => void) => Promise<string>;

export const replyTo = (m: InboundMessage, text: string, choices: string[] = []): OutboundMessage => ({
  chatId: m.chatId,
  text,
  inbound: m,
  format: 'markdown',
  messageThreadId: m.threadId,
  replyToMessageId: m.messageId,
  ...(choices.length > 0 && { inlineKeyboard: keyboardFromChoices(choices) }),
});

/** One button below the other. The data holds the index, because Telegram limits it to 64 bytes. */
export const keyboardFromChoices = (choices: string[]): InlineKeyboard => ({
  inline_keyboard: choices.map((text, index) => [{ text, callback_data: `mg:c:${index}` }]),
});

/** Ignores failures on which the reply does not depend, such as those of reactions and typing indicators. */
function quietly(work: Promise<unknown> | undefined): void {
  work?.catch(() => {});
}
