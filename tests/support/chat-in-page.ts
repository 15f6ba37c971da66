import { fileURLToPath } from 'node:url';

import { uneval } from 'devalue';
import { build, type Rollup } from 'vite';

import type { App } from './app';

const source = (path: string) =>
  JSON.stringify(fileURLToPath(new URL(`../../src/renderer/src/${path}`, import.meta.url)));

const ENTRY = 'chat-in-page';
const SCRIPT = `
  import { AIService } from ${source('services/AIService.ts')};
  import { createChatOperations } from ${source('hooks/chat/chat-operations.ts')};
  import { getConversation, getMessages, getShownId } from ${source('hooks/chat/open-conversations.ts')};
  import { followSessionEvents } from ${source('hooks/chat/session-events.ts')};
  import * as list from ${source('hooks/chat/useConversationList.ts')};

  const service = new AIService({ providerId: 'played', modelId: 'played-large', contextWindow: 128000 });
  followSessionEvents(() => {});
  const textOf = (part) => part.text ?? part.name;
  window.chat = {
    ...list,
    ...createChatOperations(service, () => {}),
    look: () => ({
      id: getShownId(),
      title: getConversation(getShownId())?.title,
      status: getConversation(getShownId())?.status ?? 'ready',
      texts: getMessages().map(({ parts }) => parts.map(textOf).join(' | ')),
    }),
  };
`;

export interface Look {
  id: string;
  title: string;
  status: string;
  /** One for each message on screen. */
  texts: string[];
}

/**
 * Runs the logic behind the chat screen in the real page, without its user interface.
 *
 *   const chat = await openChatInPage(app);
 *   await chat.send('Hello');
 *   await chat.call('stopGeneration'); // any operation of the chat session or of the conversation list
 *   await chat.look(); // what would be on screen
 */
export async function openChatInPage({ page }: App) {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'script',
        resolveId: (id) => (id === ENTRY ? id : undefined),
        load: (id) => (id === ENTRY ? SCRIPT : undefined),
      },
    ],
    build: { write: false, rolldownOptions: { input: ENTRY, output: { format: 'iife' } } },
  })) as Rollup.RollupOutput;
  await page.evaluate(output[0].code);

  const call = <Answer = void>(operation: string, ...args: unknown[]) =>
    page.evaluate(`chat.${operation}(...${uneval(args)})`) as Promise<Answer>;
  return {
    call,
    look: () => call<Look>('look'),
    /** Does not wait for the answer. */
    send: (text: string) => page.evaluate(`void chat.sendMessage(${uneval(text)})`),
  };
}
