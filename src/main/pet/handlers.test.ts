/*
 * Sends requests to the pet handlers as its window would and checks what comes back. The desktop
 * is replaced by a fake whose window writes its calls into `done`, while settings, chat items and
 * session runs are the real modules. Their state outlives a single test, so it is reset before
 * each one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import type { Desktop, DesktopWindow } from '../../platform/desktop';
import type { RequestChannel } from '../../shared/channel';
import { DEFAULT_PET_CONFIG } from '../../shared/default-settings';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { PetChatItem } from '../../shared/types/pet';
import { answerRequest } from '../ipc/handle';
import { runInSession } from '../sessions/active-chat-runs';
import { getPetConfig, saveProviders, setConfig } from '../settings/config-store';
import { setDesktop } from '../window/desktop';
import { registerPetHandlers } from './handlers';

registerPetHandlers();

/** What happened to the pet window, in order. */
const done: unknown[] = [];
/**
 * Holds the listener that the code under test registers with `onClosed`; calling it plays the
 * person closing the window.
 */
let close = () => {};
const window = {
  show: () => done.push('show'),
  close: () => done.push('close'),
  onClosed: (listener) => (close = listener),
  onShortcut: () => {},
  // Records only the channel, whereas `send` records the payload too. That is why the expected
  // lists mix plain names and pairs.
  sendWhenHeard: (channel) => done.push(channel),
  send: (channel, ...[payload]) => done.push([channel, payload]),
} as Partial<DesktopWindow> as DesktopWindow;

const ask = <Args extends unknown[], Answer>(channel: RequestChannel<Args, Answer>, ...args: Args) =>
  answerRequest(window, channel, args) as Promise<Answer>;

const item = (id: string, updatedAt: number, more: Partial<PetChatItem> = {}): PetChatItem => ({
  id,
  conversationId: id,
  text: `Text of ${id}`,
  status: 'ready',
  updatedAt,
  ...more,
});

// The log is emptied last, because the two requests before it can leave entries of their own.
beforeEach(async () => {
  const createWindow = () => {
    done.push('open');
    return window;
  };
  setDesktop({ createWindow } as Partial<Desktop> as Desktop);
  await ask(IPC_CHANNELS.PET_SET_CONFIG, DEFAULT_PET_CONFIG);
  await ask(IPC_CHANNELS.PET_CHAT_CLEAR);
  done.length = 0;
});

test('the window opens and closes with the settings that are written, and again after the person closed it', async () => {
  await ask(IPC_CHANNELS.PET_SET_CONFIG, { enabled: true });
  await ask(IPC_CHANNELS.PET_SET_CONFIG, { enabled: true });
  const library = { config: { ...DEFAULT_PET_CONFIG, enabled: true }, pets: [] };
  const opening = ['open', 'pet:chat-state', 'pet:library-state', ['pet:library-state', library]];
  // `splice(0)` returns the entries and empties the log, so the next check starts afresh. The
  // second request finds the window open: it is shown, not created again, and gets the library
  // once more.
  expect(done.splice(0)).toEqual([...opening, 'show', ['pet:library-state', library]]);

  close();
  // Closing by hand leaves `enabled` stored as true, so writing the setting again can bring the
  // window back.
  expect([done.splice(0), getPetConfig().enabled]).toEqual([['close'], true]);
  await ask(IPC_CHANNELS.PET_SET_CONFIG, { enabled: true });
  // This request does not contain `enabled`, and the handler goes by what is written, so the
  // window closes.
  await ask(IPC_CHANNELS.PET_SET_CONFIG, { companionEnabled: true });
  expect(done).toEqual([...opening, 'close']);
});

test('the bubble gets the two newest items, and loses those without text', async () => {
  for (const [id, time] of [['a', 3] as const, ['b', 1] as const, ['c', 2] as const]) {
    await ask(IPC_CHANNELS.PET_CHAT_UPDATE, item(id, time));
  }
  const ids = async () => (await ask(IPC_CHANNELS.PET_CHAT_GET_STATE)).items.map(({ id }) => id);
  expect(await ids()).toEqual(['a', 'c']);
  // An item with blank text is valid and the request succeeds, but `a` is dropped. `b` moves up,
  // so it was still stored while only `a` and `c` were shown.
  expect(await ask(IPC_CHANNELS.PET_CHAT_UPDATE, item('a', 4, { text: ' \n' }))).toBe(true);
  expect(await ids()).toEqual(['c', 'b']);
  for (const wrong of [{ status: 'busy' as never }, { updatedAt: '5' as never }]) {
    expect(await ask(IPC_CHANNELS.PET_CHAT_UPDATE, item('d', 5, wrong))).toBe(false);
  }
  await ask(IPC_CHANNELS.PET_CHAT_CLEAR, 'c');
  expect(await ids()).toEqual(['b']);
});

test.each([
  ['ready', async () => {}],
  ['error', () => Promise.reject(new Error('No network'))],
])('an answer that ends unseen ends in the bubble as well: %s', async (status, answer) => {
  // The clock is replaced before the item is stored, so that timers started from then on obey the
  // test.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let end = () => {};
  const run = runInSession('a', () => new Promise<void>((resolve) => (end = resolve)).then(answer));
  // In the error case the run rejects before anyone awaits it, and without this handler it would
  // count as an unhandled rejection.
  run.catch(() => {});
  await ask(IPC_CHANNELS.PET_CHAT_UPDATE, item('a', 1, { status: 'streaming' }));
  const shownStatus = async () => (await ask(IPC_CHANNELS.PET_CHAT_GET_STATE)).items[0]?.status;
  // A minute passes without an update, yet the item keeps streaming because its run is still
  // active. Once the run ends, two seconds suffice for the new status, with no further request
  // from the window.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await shownStatus()).toBe('streaming');
  end();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await shownStatus()).toBe(status);
});

test('the companion answers in one short line, and never fails for a model that does not answer', async () => {
  const endpoint = await startModelEndpoint();
  onTestFinished(() => endpoint.close());
  saveProviders(modelSettings(endpoint).providers);
  const config = { providerId: 'played', modelId: 'played-small' };
  // The name occurs in the system prompt, and the reply depends on whether that prompt also asks
  // for English.
  endpoint.replyTo(/阿棘/, ({ system }) =>
    /English/.test(system) ? 'Well done. '.repeat(5) : '好'.repeat(80),
  );
  setConfig('language', 'zh');
  const lines = [
    await ask(IPC_CHANNELS.PET_CHAT, { messages: ['1', '2', '3', '4'], config }),
    await ask(IPC_CHANNELS.PET_CHAT, { messages: [], config }),
    await ask(IPC_CHANNELS.PET_CHAT, { messages: [], config: { ...config, providerId: 'gone' } }),
  ];
  // Eighty characters without a space are cut to exactly 50. The unknown provider gives an empty
  // line and leaves no request at the endpoint.
  expect(lines.map(({ length }) => length)).toEqual([50, 50, 0]);
  expect(endpoint.requests.map(({ question }) => question)).toEqual([
    '当前对话上下文：\n2\n3\n4\n\n请用阿棘的身份给出一句简短的回应。',
    '用户暂时没有操作，说一句轻松的话吧。',
  ]);
  setConfig('language', 'en');
  const inEnglish = await ask(IPC_CHANNELS.PET_CHAT, { messages: [], config });
  // Five repeats are 54 characters after trimming, over the limit of 50, so the line is cut and
  // the broken last word gives way to the ellipsis.
  expect(inEnglish).toBe('Well done. Well done. Well done. Well done. Well…');
  await expect(ask(IPC_CHANNELS.PET_CHAT, { config } as never)).rejects.toThrow();
});
