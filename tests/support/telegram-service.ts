/*
 * Runs an HTTP server on the loopback address that answers Bot API calls for one made-up bot and
 * lets a test play the person who writes to it. What the test says or clicks becomes an update in
 * a queue, which a getUpdates call picks up, waiting if the queue is empty. Each API call is
 * logged first, then meets a planned failure or refusal if one is queued for its method, and
 * otherwise gets an ordinary answer. The queues, the counters and the log live in the closure of
 * one service, so services do not share them; the bot number alone is common to the module.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

import { TELEGRAM_TEXT_MAX } from '../../src/main/channels/message-format';
import type {
  TelegramAnswer,
  TelegramMessage,
  TelegramUpdate,
} from '../../src/main/channels/providers/telegram-types';
import { messageOf, parseRecord } from '../../src/shared/values';
import { readTelegramHtml } from './telegram-html';

interface Call {
  method: string;
  /** Members of a JSON request, or of the query. */
  params: Record<string, unknown>;
  /** When it arrived, in milliseconds since the epoch. */
  at: number;
}

/** "silence" never answers, "reset" breaks the connection. */
type Failure = 'silence' | 'reset';

export type TelegramService = Awaited<ReturnType<typeof startTelegramService>>;

/**
 * Counts on for each service in the process, so two services get different ids and tokens: 4242,
 * then 4243.
 */
let nextBot = 4242;

const ADA = { id: 7, username: 'ada', first_name: 'Ada' };

/**
 * A fake Telegram with one bot, on this machine.
 *
 *   const telegram = await startTelegramService();
 *   telegram.say('Hello'); // Ada writes to the bot
 *   telegram.say('Hello', { chat: { id: -5, type: 'supergroup' }, message_id: 42 });
 *   telegram.click('mg:c:0'); // below the last message with buttons
 *   telegram.refuse('sendMessage', { error_code: 400, description: 'Bad Request' }); // the next call
 *   telegram.fail('getUpdates', 'reset', 3); // breaks the connection of the next three calls
 *   telegram.texts(); // what the bot has sent
 */
export async function startTelegramService() {
  const botId = nextBot++;
  const token = `${botId}:AAFakeTelegramToken0123456789`;
  const calls: Call[] = [];
  const refusals: { method: string; answer: TelegramAnswer }[] = [];
  const failures: { method: string; failure: Failure }[] = [];
  let updates: TelegramUpdate[] = [];
  let nextUpdate = 100;
  // Shared by what Ada writes and what the bot sends, so that ids do not collide: a sent message
  // may get 500 and her reply 501.
  let nextMessage = 500;
  /** The last message with buttons. */
  let offer = 0;
  // Ends the wait of the getUpdates call that began to wait last. Calling it again later does
  // nothing, because its promise is already settled.
  let wake = () => {};

  const add = (update: Omit<TelegramUpdate, 'update_id'>) => {
    updates.push({ update_id: nextUpdate++, ...update });
    wake();
  };

  // A long poll. The offset must be a number or numeric text, as it is in a query; without one, no
  // update passes the comparison. With updates 100 and 101 queued, offset 101 drops 100 for good
  // and returns 101, which stays queued until a later call asks from 102.
  async function getUpdates({ offset, timeout }: Record<string, unknown>): Promise<TelegramUpdate[]> {
    const isAsked = ({ update_id }: TelegramUpdate) => update_id >= Number(offset);
    updates = updates.filter(isAsked); // the others are confirmed
    if (updates.length === 0) {
      const waited = new Promise<void>((resolve) => {
        wake = resolve;
        // The timeout is in seconds. The timer is unreferenced, so a poll that still waits does
        // not keep the process alive.
        setTimeout(resolve, Number(timeout) * 1000).unref();
      });
      await waited;
    }
    return updates.filter(isAsked);
  }

  async function answer({ method, params }: Omit<Call, 'at'>): Promise<TelegramAnswer> {
    // A refusal goes before the ordinary answers and is used up by one call, the oldest for this
    // method first.
    const refusal = refusals.findIndex((refused) => refused.method === method);
    if (refusal >= 0) return { ok: false, ...refusals.splice(refusal, 1)[0]?.answer };
    if (method === 'getMe') return { ok: true, result: { id: botId, username: 'Garden_Bot' } };
    if (method === 'getUpdates') return { ok: true, result: await getUpdates(params) };
    if (method === 'getFile') return { ok: true, result: { file_path: `files/${String(params.file_id)}` } };
    if (!method.startsWith('send')) return { ok: true, result: true };
    const description = findTextProblem(params);
    if (description) return { ok: false, error_code: 400, description };
    // Must come before the counter moves on in the next line: with the counter at 500, both the
    // offer and the answer name message 500.
    if (params.reply_markup) offer = nextMessage;
    return { ok: true, result: { message_id: nextMessage++ } };
  }

  const server = createServer((request, response) => {
    response.on('error', () => {}); // a poll may be given up
    const reply = async () => {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost');
      // Latin-1 keeps each byte as one character, so an uploaded file survives as a string. JSON
      // is turned back into bytes and read as UTF-8 below.
      const body = (await buffer(request)).toString('latin1');
      // Downloads return before the log, so they do not appear among the calls.
      if (pathname.startsWith(`/file/bot${token}/`)) return response.end('bytes of a file');
      const method = pathname.split('/').at(-1) ?? '';
      const isKnown = pathname === `/bot${token}/${method}`;
      const params = parseRecord(Buffer.from(body, 'latin1').toString()) ?? {
        ...Object.fromEntries(searchParams),
        ...(body && { form: body }),
      };
      // Logged before failures and the token are looked at, so a call that is broken off or
      // unauthorized is counted too.
      calls.push({ method, params, at: Date.now() });
      const failing = failures.findIndex((failed) => failed.method === method);
      const failure = failing >= 0 && failures.splice(failing, 1)[0]?.failure;
      if (failure === 'reset') return response.destroy();
      // Silence: the response stays open until the client gives up or close() cuts the connection.
      if (failure) return undefined;
      const unauthorized = { ok: false, error_code: 401, description: 'Unauthorized' };
      return response.end(JSON.stringify(isKnown ? await answer({ method, params }) : unauthorized));
    };
    reply().catch(() => response.destroy());
  });
  // Port 0 lets the system choose a free one, which is known once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;

  const callsOf = (method: string) =>
    calls.filter((call) => call.method === method).map(({ params }) => params);
  return {
    address: `http://127.0.0.1:${port}`,
    botId,
    token,
    calls,
    callsOf,
    texts: () => callsOf('sendMessage').map(({ text }) => text),
    reactions: () =>
      callsOf('setMessageReaction').map(({ reaction }) => (reaction as { emoji: string }[])[0]?.emoji),
    say(text: string | undefined, more: Partial<TelegramMessage> = {}): void {
      const chat = { id: ADA.id, type: 'private' };
      const date = Math.floor(Date.now() / 1000);
      add({ message: { message_id: nextMessage++, chat, from: ADA, date, text, ...more } });
    },
    click(data: string, message: { message_id?: number; chat?: { id: number } } = {}, from = ADA): void {
      // The given message wins over the offer, and a given chat replaces Ada's chat as a whole.
      const below = { message_id: offer, chat: { id: ADA.id }, ...message };
      // The id is built before add() moves the counter on, so update 100 carries cq100.
      add({ callback_query: { id: `cq${nextUpdate}`, from, data, message: below } });
    },
    refuse(method: string, refusal: TelegramAnswer, times = 1): void {
      for (let i = 0; i < times; i++) refusals.push({ method, answer: refusal });
    },
    fail(method: string, failure: Failure, times = 1): void {
      for (let i = 0; i < times; i++) failures.push({ method, failure });
    },
    async close(): Promise<void> {
      // Open polls and silenced calls would otherwise keep close() waiting.
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** Of a message to send. Its length is that of the text that people read. */
function findTextProblem({ text: given, parse_mode: mode }: Call['params']): string | undefined {
  try {
    // Markup that cannot be read throws, and the message of that error becomes the description of
    // the refusal.
    const text = mode === 'HTML' ? readTelegramHtml(String(given)) : String(given);
    if (text.trim() === '') return 'Bad Request: message text is empty';
    return text.length > TELEGRAM_TEXT_MAX ? 'Bad Request: message is too long' : undefined;
  } catch (error) {
    return messageOf(error);
  }
}
