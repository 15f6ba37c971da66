import { fileURLToPath } from 'node:url';

import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { build, type Rollup } from 'vite';

import { openWindow } from './open-window';
import { pressKeys } from './press-keys';

const at = (path: string) => fileURLToPath(new URL(`../../src/renderer/${path}`, import.meta.url));

const ENTRY = 'composer-in-page';
/** Records every callback of the composer with its name and arguments. */
const SCRIPT = `
  import ${JSON.stringify(at('src/styles/index.css'))};
  import { createElement } from 'react';
  import { createRoot } from 'react-dom/client';
  import { ChatInput } from ${JSON.stringify(at('src/components/chat/input/ChatInput.tsx'))};

  window.calls = [];
  const keep = (name) => async (...args) => void calls.push([name, ...args]);
  const props = {
    ...Object.fromEntries(['onSend', 'onDropFiles', 'onAttachFile', 'onCompactStart'].map((name) => [name, keep(name)])),
    ...{ language: 'en', status: 'ready', attachments: [], models: [], providers: [] },
  };
  window.read = () => {
    const copy = document.querySelector('[role=textbox]').cloneNode(true);
    copy.querySelectorAll('.chat-chip').forEach((chip) => chip.replaceWith('[' + chip.textContent + ']'));
    return copy.textContent.replaceAll('\\u00a0', ' ');
  };
  createRoot(document.querySelector('main')).render(createElement(ChatInput, props));
`;

/**
 * The composer alone in a window of the desktop shell, for what only a real browser can do: editing.
 *
 *   const { page, press, calls, read } = await openComposer((channel) => ANSWERS[channel]);
 *   await page.keyboard.type('Hello');
 *   await press('Enter');
 *   await calls(); // [['onSend', 'Hello', [], []]]; each call is returned only once
 */
export async function openComposer(answer: (channel: string) => unknown) {
  const { output } = (await build({
    root: at(''),
    configFile: false,
    logLevel: 'error',
    plugins: [
      react(),
      tailwindcss(),
      {
        name: 'script',
        resolveId: (id) => (id === ENTRY ? id : undefined),
        load: (id) => (id === ENTRY ? SCRIPT : undefined),
      },
    ],
    build: { write: false, rolldownOptions: { input: ENTRY, output: { format: 'iife' } } },
  })) as Rollup.RollupOutput;

  const { page, ...window } = await openWindow({
    html: '<body><main style="padding-top: 400px"></main>',
    answer: (_window, channel) => answer(channel),
  });
  await page.evaluate(output[0].code);
  await page.waitForSelector('[role=textbox]:focus');

  return {
    page,
    close: () => window.close(),
    press: (...keys: string[]) => pressKeys(page, keys),
    calls: () => page.evaluate('calls.splice(0)') as Promise<unknown[][]>,
    /** The text in the editor, with chips in brackets. */
    read: () => page.evaluate('read()') as Promise<string>,
  };
}
