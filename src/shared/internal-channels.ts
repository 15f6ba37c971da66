import { event, request } from './channel';
import type { StreamChatConfig } from './types/chat';
import type { SessionMeta } from './types/conversations';
import type { ImageRef } from './types/messages';
import type { Language } from './types/settings';
import type { PointerArea } from './wire';

/** A queued message: sent when the agent has finished its current reply. */
export interface QueuedSend {
  id: string;
  conversationId: string;
  text: string;
  /** Absent when there are none, as in a message that is sent. */
  docRefs?: string[];
  imageRefs?: ImageRef[];
  /** Empty means every tool. */
  toolNames: string[];
  /** Epoch milliseconds. */
  createdAt: number;
}

/** The model that answers the queued messages of a conversation. */
export interface QueueModel {
  config: StreamChatConfig;
  /** What the conversation stores of it. */
  choice: Pick<SessionMeta, 'lastModelId' | 'chosenModelId'>;
}

/** What a window shows of the queue of a conversation. */
export interface WaitingSends {
  items: QueuedSend[];
  /** After a failed answer or a restart they are not sent by themselves: the person sends each. */
  isPaused: boolean;
}

/** Sent when a queued message leaves the queue, before the first event of its answer. */
export interface QueuedSendStart {
  item: QueuedSend;
  assistantMessageId: string;
  /** What is stored of its model. */
  chosenModelId?: string;
}

/**
 * The channels that only the program's own windows use. Unlike those of `IPC_CHANNELS` they may change. Most are for
 * what must survive its page: the main process holds it while the window is closed, and tells a new page how it stands.
 */

/**
 * The page has subscribed to everything: the main process repeats the events of running sub-agents, and the open
 * questions and confirmations.
 */
export const PAGE_IS_LISTENING = request<[], void>('page:is-listening');

/** Queued messages by conversation id; sent after every change, and to a new page. */
export const SEND_QUEUES_CHANGED = event<Readonly<Record<string, WaitingSends>>>('send-queue:changed');
export const QUEUED_SEND_STARTED = event<QueuedSendStart>('send-queue:started');
export const ENQUEUE_SEND = request<[item: QueuedSend, model: QueueModel], void>('send-queue:add');
/** Stops the current reply and sends this message next. */
export const SEND_QUEUED_NOW = request<[item: QueuedSend, model: QueueModel], void>('send-queue:send-now');
export const REMOVE_QUEUED_SEND = request<[conversationId: string, id: string], void>('send-queue:remove');

/** What is typed and not sent or saved yet, by the name of its field or form. */
export type Drafts = Readonly<Record<string, unknown>>;

/** Those of the open vault. */
export const READ_DRAFTS = request<[], { vaultPath: string; drafts: Drafts }>('draft:read');
/**
 * Undefined when nothing is left to send or save. As JSON for performance: a thousand proposals for the inbox are sent anew
 * with each further one.
 */
export const KEEP_DRAFT = request<[vaultPath: string, name: string, json: string | undefined], void>(
  'draft:keep',
);

/** Somebody is writing the answer to this question, by its call id: it does not time out meanwhile. */
export const KEEP_QUESTION_OPEN = request<[callId: string], void>('question:keep-open');

/** A person has chosen another language: every window speaks it at once. */
export const LANGUAGE_CHANGED = event<Language>('config:language-changed');

/** Something has changed that the window did not ask for: a scheduled job runs or has run, or its next time was missed. */
export const SCHEDULED_JOBS_CHANGED = event('schedule:jobs-changed');

/** The agent or a consolidation has saved a memory, which the window did not ask for. */
export const MEMORIES_CHANGED = event('memory:changed');

export interface EndedCommand {
  /** As the model gave it. */
  command: string;
  /** "ended" stands for a program that its command had left running: nobody knows how it went. */
  outcome: 'completed' | 'failed' | 'ended';
}

/** A command of the agent has ended in the background, where nobody saw it. */
export const COMMAND_ENDED = event<EndedCommand>('bash:command-ended');

/** Where a note is now that was renamed or moved; null while a file is at its old path, and when nobody knows. */
export const FIND_MOVED_NOTE = request<[path: string], string | null>('note:find-moved');

/** Where the companion's window takes the pointer; beside these areas, clicks go to the window below. */
export const PET_POINTER_AREAS = request<[areas: PointerArea[]], void>('pet:pointer-areas');
