/*
 * Runs the transport against a fake Telegram service and judges it by the requests that arrive
 * there. Each test gets its own service and transport from prepare, sets up refusals or connection
 * faults where it needs them, and then compares the recorded calls, texts or forms.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

import { startTelegramService } from '../../../../tests/support/telegram-service';
import { createTelegramTransport } from './telegram-transport';

async function prepare() {
  const telegram = await startTelegramService();
  onTestFinished(() => telegram.close());
  // Has to precede createTelegramTransport, which reads the address once, at creation.
  vi.stubEnv('MARIGROVE_TELEGRAM_ADDRESS', telegram.address);
  const credentials = { botToken: telegram.token };
  return {
    telegram,
    transport: createTelegramTransport({ platform: 'telegram', enabled: true, credentials }),
  };
}

test('a busy server is asked again after the time that it names, three times in all', async () => {
  const { telegram, transport } = await prepare();
  const busy = { error_code: 429, parameters: { retry_after: 0.01 } };
  // Five refusals span two messages: a uses up three attempts and gets the last refusal back, b
  // meets the remaining two and succeeds on its third.
  telegram.refuse('sendMessage', busy, 5);
  expect(await transport.sendMessage('1', 'a')).toMatchObject(busy);
  expect(await transport.sendMessage('1', 'b')).toMatchObject({ ok: true });
  // A 400 is not retried, so c arrives a single time.
  telegram.refuse('sendMessage', { error_code: 400 });
  expect(await transport.sendMessage('1', 'c')).toMatchObject({ ok: false });
  expect(telegram.texts()).toEqual(['a', 'a', 'a', 'b', 'b', 'b', 'c']);
});

test('sends keep their order and their distance, and a typing indicator does not delay them', async () => {
  const { telegram, transport } = await prepare();
  const startedAt = Date.now();
  // The first indicator finds one unfinished task, the reaction, and is sent. The second finds
  // three and is dropped. getMe does not go through the throttler.
  await Promise.all([
    transport.setMessageReaction('1', '42', '🤔'),
    transport.sendChatAction('1', 'typing', '9'),
    transport.sendMessage('1', 'a'),
    transport.sendChatAction('1', 'typing'),
    transport.getMe(),
  ]);
  // Three throttled starts have two gaps of 300 ms between them: 600 ms, less some tolerance for
  // timers.
  expect(Date.now() - startedAt).toBeGreaterThan(590);
  const sent = telegram.calls.filter(({ method }) => method !== 'getMe');
  expect(sent.map(({ method }) => method)).toEqual(['setMessageReaction', 'sendChatAction', 'sendMessage']);
  expect(sent[0]?.params.message_id).toBe(42);
  expect(sent[1]?.params).toEqual({ chat_id: '1', action: 'typing', message_thread_id: '9' });
});

test('a typing indicator that fails is not repeated while an answer waits', async () => {
  const { telegram, transport } = await prepare();
  telegram.fail('sendChatAction', 'reset');
  const typing = transport.sendChatAction('1', 'typing').catch(() => {});
  await Promise.all([typing, transport.sendMessage('1', 'a')]);
  expect(telegram.calls.map(({ method }) => method)).toEqual(['sendChatAction', 'sendMessage']);
});

test('a file is uploaded unless Telegram has it already', async () => {
  const { telegram, transport } = await prepare();
  const bytes = new TextEncoder().encode('content');
  await transport.sendDocument('1', { bytes, filename: 'a.txt' }, 'Look');
  // Has both an id and bytes, to show that the id wins.
  await transport.sendPhoto('1', { fileId: 'known', bytes });
  const [document, photo] = ['sendDocument', 'sendPhoto'].map((method) => telegram.callsOf(method)[0]?.form);
  expect(document).toMatch(/name="caption"\s+Look[^]*name="document"; filename="a.txt"[^]*content/);
  expect(photo).toMatch(/name="photo"\s+known/);
});
