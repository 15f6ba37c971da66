/*
 * Puts a proxy in the place of `window.api`, so that the renderer talks to conversations and agent
 * runs held in memory. A call is recorded and passed to the fake's own member or the test's
 * replacement, while a member that begins with "on" registers a listener. A chat request becomes a
 * run in the queue of its conversation; the test takes the active run, lets it speak and ends it,
 * and each step fires the events that the page listens to. Ending a run stores its answer and
 * starts the next in the queue.
 */
import type { BridgeApi } from '../../../src/bridge/api';
import { isPlaceholderTitle } from '../../../src/shared/placeholder-titles';
import type { StreamChatRequest } from '../../../src/shared/types/chat';
import type { Conversation } from '../../../src/shared/types/conversations';
import type { ChatMessage, ClassifiedAIError } from '../../../src/shared/types/messages';
import type { StreamSource } from '../../../src/shared/types/stream-events';

/**
 * The members that subscribe to an event. Payload below takes the type of what their listener
 * receives, so that fire() accepts nothing else for that event.
 */
type EventMember = Extract<keyof BridgeApi, `on${Capitalize<string>}`>;
type Payload<Member extends EventMember> = Parameters<Parameters<BridgeApi[Member]>[0]>[0];

/** One run of the fake agent. */
interface PlayedRun {
  request: StreamChatRequest;
  /**
   * Set by aiAbort and nothing more: a stopped run stays active until the test ends it or lets it
   * fail.
   */
  isStopped: boolean;
  text: string;
  say(chunk: string): void;
  /** The fields that every event of this run has. */
  next(): Extract<StreamSource, { sessionId: string }>;
  /** Stores the answer and sends the final event. */
  end(): void;
  fail(error: ClassifiedAIError): void;
}

/**
 * For tests: replaces `window.api` with a fake main process. It stores conversations as the real one does, and its
 * agent answers when and what the test wants.
 *
 *   const bridge = playBridge({ getModels: async () => [model] }); // replaces the fake's own member
 *   bridge.store('a', 'Hi', 'Hello'); // a question and its answer
 *   bridge.runOf('a').say('Good morning');
 *   bridge.runOf('a').end();
 *   expect(bridge.textsOf('a')).toEqual([...]); // what the session holds now
 */
export function playBridge(members: Partial<BridgeApi> = {}) {
  const listeners = new Map<string, Set<(payload: never) => void>>();
  const calls: unknown[][] = [];
  const conversations = new Map<string, Conversation>();
  /** The queue of runs of each conversation: the first one is active, the others wait. */
  const runs = new Map<string, PlayedRun[]>();
  const runsOf = (id: string): PlayedRun[] => runs.get(id) ?? [];

  function fire<Member extends EventMember>(member: Member, payload: Payload<Member>): void {
    listeners.get(member)?.forEach((listener) => listener(payload as never));
  }

  // The texts alternate, beginning with the user: store('a', 'Hi', 'Hello') makes question a0 and
  // answer a1. A conversation with the same id is replaced.
  function store(id: string, ...texts: string[]): Conversation {
    const messages = texts.map((text, index) =>
      message(`${id}${index}`, index % 2 ? 'assistant' : 'user', text),
    );
    const conversation = { id, title: `About ${id}`, messages, createdAt: 0, updatedAt: 0 };
    conversations.set(id, conversation);
    return conversation;
  }

  // Does nothing when the conversation is not stored.
  const keep = (id: string, kept: ChatMessage) => conversations.get(id)?.messages.push(kept);

  function answer(request: StreamChatRequest): Promise<void> {
    const { sessionId = '', assistantMessageId = '' } = request;
    // The promise of the request stays pending until the run ends or fails; it resolves in both
    // cases, and the error travels in an event alone.
    return new Promise((resolve) => {
      let seq = 0;
      const live = () => message(assistantMessageId, 'assistant', run.text);
      // The order matters. The answer is stored before the events, so a listener already finds it.
      // Then the first run leaves the queue, which is why this must be called on the active run.
      // The next one begins last, so its question lands behind this answer. It begins
      // synchronously, before code that awaits the finished request continues. A run that said
      // nothing stores no answer.
      const finish = (tell: () => void) => {
        if (run.text) keep(sessionId, message(`stored ${assistantMessageId}`, 'assistant', run.text));
        fire('onConversationSnapshotUpdate', { sessionId, message: live(), status: 'done' });
        tell();
        runs.set(sessionId, runsOf(sessionId).slice(1));
        resolve();
        begin(runsOf(sessionId)[0]);
      };
      const run: PlayedRun = {
        request,
        isStopped: false,
        text: '',
        // Each call takes a number, starting with 1, so calling it without sending an event leaves
        // a gap in the sequence.
        next: () => ({ sessionId, assistantMessageId, seq: ++seq }),
        say(chunk) {
          // Added before the events, because the snapshot carries the whole text so far: after
          // "Good" and " morning", the second chunk is " morning" and the second snapshot "Good
          // morning".
          run.text += chunk;
          fire('onAIStreamChunk', { ...run.next(), chunk });
          fire('onConversationSnapshotUpdate', { sessionId, message: live(), status: 'streaming' });
        },
        end: () => finish(() => fire('onAIStreamDone', { sessionId, assistantMessageId })),
        fail: (error) => finish(() => fire('onAIStreamError', { sessionId, assistantMessageId, error })),
      };
      runs.set(sessionId, [...runsOf(sessionId), run]);
      // With another run ahead, this one waits, and its question is not in the conversation yet.
      if (runsOf(sessionId)[0] === run) begin(run);
    });
  }

  /** Stores the question of a queued run once the run begins. */
  function begin(run: PlayedRun | undefined): void {
    if (!run) return;
    const { sessionId = '', assistantMessageId, messages } = run.request;
    keep(sessionId, message(`question of ${assistantMessageId}`, 'user', messages.at(-1)?.content ?? ''));
  }

  const own: Partial<BridgeApi> = {
    sessionCreate: async () => {
      const { id } = store(`session-${conversations.size + 1}`);
      // store() has named it "About …"; conversationSave asks isPlaceholderTitle about the title
      // before it takes another one.
      Object.assign(conversations.get(id)!, { title: 'New Conversation' });
      return { sessionId: id, sessionFile: '' };
    },
    conversationGet: async (id, newest = Infinity) => {
      const stored = conversations.get(id);
      const [run] = runsOf(id);
      // The unfinished answer of the active run counts as the newest message, though it is not
      // stored. With a question and an answer stored and a run speaking, newest = 2 gives the
      // stored answer and the live text.
      const live = run?.text ? [message(run.request.assistantMessageId ?? '', 'assistant', run.text)] : [];
      return stored ? { ...stored, messages: [...stored.messages, ...live].slice(-newest) } : null;
    },
    conversationList: async () =>
      [...conversations.values()].map(({ id, title }) => ({
        id,
        title,
        updatedAt: 0,
        messageCount: 0,
        preview: '',
        isPinned: false,
        isArchived: false,
        hasCustomTitle: false,
      })),
    conversationSave: async ({ id, title, messages }) => {
      const stored = conversations.get(id);
      if (!stored) return { success: false };
      // Appends what lies beyond the stored length and leaves the stored messages as they are:
      // with two stored and three given, the third is added.
      stored.messages.push(...messages.slice(stored.messages.length));
      if (isPlaceholderTitle(stored.title) && title) stored.title = title;
      return { success: true };
    },
    // The conversation must exist; for an unknown id Object.assign throws, and the promise
    // rejects.
    conversationRename: async (id, title) =>
      void Object.assign(conversations.get(id)!, { title, hasCustomTitle: true }),
    conversationDelete: async (id) => void conversations.delete(id),
    sessionRename: async (id, title) => Boolean(Object.assign(conversations.get(id)!, { title })),
    aiStreamChat: answer,
    // Marks the waiting runs as well as the active one.
    aiAbort: async (id = '') => runsOf(id).forEach((run) => (run.isStopped = true)),
    folderList: async () => [],
    getModels: async () => [],
    skillList: async () => [],
    canvasList: async () => [],
    ...members,
  };

  const subscribe = (member: string) => (listener: (payload: never) => void) => {
    // A set holds a listener once even if it subscribes twice, and the first unsubscription then
    // removes it.
    listeners.set(member, (listeners.get(member) ?? new Set()).add(listener));
    return () => listeners.get(member)?.delete(listener);
  };
  window.api = new Proxy({} as BridgeApi, {
    get: (_, member: keyof BridgeApi) =>
      member.startsWith('on')
        ? subscribe(member)
        : (...args: never[]) => {
            // Recorded before the member runs, so a call that fails is counted too. The member is
            // looked up at the time of the call, which lets play() change what a function already
            // taken from `window.api` does. A member that the fake lacks resolves to undefined.
            calls.push([member, ...args]);
            const play = own[member] as ((...values: never[]) => unknown) | undefined;
            return play ? play(...args) : Promise.resolve();
          },
  });

  return {
    fire,
    store,
    /** Replaces members from now on. */
    play: (changed: Partial<BridgeApi>) => void Object.assign(own, changed),
    /** The active run of a conversation; throws when there is none. */
    runOf(id: string): PlayedRun {
      const [run] = runsOf(id);
      if (!run) throw new Error(`Nothing is asked in ${id}`);
      return run;
    },
    isAsked: (id: string): boolean => runsOf(id).length > 0,
    /** Every call of one member, by its arguments. */
    callsOf: (member: keyof BridgeApi) =>
      calls.filter(([name]) => name === member).map(([, ...args]) => args),
    // Stored messages alone, without the text of a run that is still speaking; undefined for an
    // unknown conversation.
    textsOf: (id: string) => conversations.get(id)?.messages.map(textOf),
    titleOf: (id: string) => conversations.get(id)?.title,
  };
}

export const textOf = ({ parts }: ChatMessage): string =>
  parts.map((part) => ('text' in part ? part.text : `[${part.type}]`)).join('');

const message = (id: string, role: ChatMessage['role'], text: string): ChatMessage => ({
  id,
  role,
  parts: [{ type: 'text', text }],
  createdAt: 0,
});

/** A deferred promise, which the test resolves when it wants. */
export function later<Value>() {
  // The executor runs at once, so this is assigned before the function returns.
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>((settle) => (resolve = settle));
  return { promise, resolve };
}
