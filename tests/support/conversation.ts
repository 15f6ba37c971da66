/*
 * Starts the program beside a fake model, then talks to its agent through the bridge. The app from
 * startChatting goes to startConversation, which creates a session and picks out the events that
 * carry its id. The end of a request is judged by comparing those events before and after it, so
 * calls of say on one conversation must not overlap.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

import type { StreamChatRequest } from '../../src/shared/types/chat';
import type { ClassifiedAIError, MessagePart } from '../../src/shared/types/messages';
import type { AppSettings } from '../../src/shared/types/settings';
import { type App, startApp } from './app';
import { startModelEndpoint } from './model-endpoint';
import { modelSettings } from './model-settings';

export type Conversation = Awaited<ReturnType<typeof startConversation>>;

const CONFIG = { providerId: 'played', modelId: 'played-large', contextWindow: 128_000 };

/** Starts the program with an empty vault and a fake model. */
export async function startChatting(settings: Partial<AppSettings> = {}, env: NodeJS.ProcessEnv = {}) {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  const model = await startModelEndpoint();
  // The caller's settings come last and win; the merge is shallow, so a nested object is replaced
  // whole.
  const app = await startApp({ vault, settings: { ...modelSettings(model), ...settings }, env });
  afterAll(() => model.close());
  return { vault, model, app };
}

/** Starts a conversation with the agent through the bridge, as the window does. */
export async function startConversation(app: App) {
  const { sessionId } = await app.api('sessionCreate');
  const isOurs = (event: { sessionId?: string }) => event.sessionId === sessionId;
  const errors = async () => (await app.events('onAIStreamError')).filter(isOurs).map(({ error }) => error);
  const countDone = async () => (await app.events('onAIStreamDone')).filter(isOurs).length;

  return {
    sessionId,
    /** Sends a message and waits until its request has ended; answers the error that was shown, if any. */
    async say(
      content: string,
      more: Partial<StreamChatRequest> = {},
    ): Promise<ClassifiedAIError | undefined> {
      // The event lists still hold earlier requests of this session. With two errors before and
      // three after, slice(2) leaves just the new one.
      const [errorsBefore, doneBefore] = [await errors(), await countDone()];
      await app.api('aiStreamChat', {
        messages: [{ role: 'user', content }],
        config: CONFIG,
        sessionId,
        assistantMessageId: randomUUID(),
        ...more,
      });
      const [newErrors, newDone] = [
        (await errors()).slice(errorsBefore.length),
        (await countDone()) - doneBefore,
      ];
      // A sum of 0 means that no final event was there when the call returned; 2 could be an error
      // and a done event for the same request.
      if (newErrors.length + newDone !== 1) throw new Error('A request ends with exactly one final event');
      return newErrors[0];
    },
    stop: () => app.api('aiAbort', sessionId),
    /** The stored messages, one short line for each. */
    async read(): Promise<string[]> {
      const stored = await app.api('conversationGet', sessionId);
      // A conversation that is not found reads as an empty list.
      return (stored?.messages ?? []).map(({ role, parts }) => `${role}: ${parts.map(describe).join(' | ')}`);
    },
  };
}

/**
 * Tool calls show name and status, parts with text show the text, and other parts show just their
 * type.
 */
function describe(part: MessagePart): string {
  if (part.type === 'tool_call') return `${part.name} ${part.status}`;
  return 'text' in part ? part.text : part.type;
}
