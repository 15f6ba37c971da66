/*
 * Turns method calls into HTTP requests to the Telegram Bot API and hands back the parsed answers.
 * Calls that send or change something pass through one throttler per transport, which keeps their
 * order and spacing, while polling, lookups and downloads go out directly. API calls end in
 * tgRequest, which repeats failed attempts; a download is a single request. Errors have the token
 * removed before they reach the caller. The reason for a refused poll is kept between calls and
 * read through refusal.
 */
import { failureMessage, hideSecrets, type HttpRequest, sendRequest } from '../../../platform/http';
import { FAILURES, errorOf } from '../../../shared/failures';
import { pause } from '../../../shared/pause';
import type { ChannelConfig } from '../../../shared/types/im-channels';
import { parseRecord } from '../../../shared/values';
import { credentialOf } from '../base-channel';
import { serviceAddress } from '../service-address';
import { SendThrottler } from '../throttler';
import type { InlineKeyboard } from '../types';
import type { TelegramAnswer, TelegramUpdate, TelegramUser } from './telegram-types';

/** A file id of Telegram's own is preferred to an upload. */
export interface TelegramMedia {
  fileId?: string;
  bytes?: Uint8Array<ArrayBuffer>;
  /**
   * Used for documents; photos and stickers are uploaded under a fixed default name.
   */
  filename?: string;
}

type SentMessage = TelegramAnswer<{ message_id?: number }>;

/** The calls to the Telegram Bot API. A refusal is an answer whose `ok` is false; calls reject for lack of an answer. */
export interface TelegramTransport {
  getMe(): Promise<TelegramAnswer<TelegramUser>>;
  getUpdates(offset: number, timeoutSec: number, signal?: AbortSignal): Promise<TelegramUpdate[]>;
  /** Why the last `getUpdates` was refused; its result is then an empty list. */
  readonly refusal?: { code?: number; description: string };
  sendMessage(
    chatId: string,
    text: string,
    parseMode?: 'HTML',
    threadId?: string,
    replyTo?: string,
    replyMarkup?: InlineKeyboard,
  ): Promise<SentMessage>;
  editMessageText(
    chatId: string,
    messageId: string,
    text: string,
    parseMode?: 'HTML',
    threadId?: string,
    replyMarkup?: InlineKeyboard,
  ): Promise<SentMessage>;
  /**
   * May resolve without having sent anything, when other sends are queued.
   */
  sendChatAction(chatId: string, action: 'typing', threadId?: string): Promise<void>;
  answerCallbackQuery(callbackQueryId: string): Promise<TelegramAnswer>;
  setMessageReaction(chatId: string, messageId: string, emoji: string): Promise<TelegramAnswer>;
  /**
   * Null when the answer has no result, as after a refusal.
   */
  getFile(fileId: string, signal?: AbortSignal): Promise<{ file_path?: string } | null>;
  downloadFile(filePath: string, signal?: AbortSignal): Promise<Uint8Array<ArrayBuffer>>;
  sendPhoto: SendWithCaption;
  sendDocument: SendWithCaption;
  sendSticker(chatId: string, media: TelegramMedia, threadId?: string): Promise<SentMessage>;
}

type SendWithCaption = (
  chatId: string,
  media: TelegramMedia,
  caption?: string,
  parseMode?: 'HTML',
  threadId?: string,
) => Promise<SentMessage>;

/**
 * Applies to one attempt, not to all attempts of a call together.
 */
const TIMEOUT_MS = 20_000;
/** Short, so that a lost connection soon shows in the status. */
const POLL_ALLOWANCE_MS = 5_000;
const FILE_TIMEOUT_MS = 120_000;
/** Short, because answers wait behind a typing indicator that hangs. */
const TYPING_TIMEOUT_MS = 3_000;
const TOO_MANY_REQUESTS = 429;

/**
 * Token and address are read once, so a changed configuration needs a new transport. The rate
 * limit belongs to the transport too: two of them do not wait for each other.
 */
export function createTelegramTransport(config: ChannelConfig): TelegramTransport {
  const token = credentialOf(config, 'botToken');
  const server = serviceAddress('telegram');
  const throttler = new SendThrottler();
  // Written when a poll is answered; a poll that rejects leaves it as it was.
  let refusal: TelegramTransport['refusal'];

  /** The token is a part of every address, and some errors quote the address. */
  const safely = async <Result>(work: Promise<Result>): Promise<Result> => {
    try {
      return await work;
    } catch (error) {
      // Throws a new error with nothing but the cleaned message, because the original could still
      // quote the address elsewhere.
      throw new Error(hideSecrets(failureMessage(error), [token]));
    }
  };
  const call = <Result = { message_id?: number }>(
    method: string,
    request: Partial<HttpRequest> = {},
    maxAttempts?: number,
  ) => safely(tgRequest<Result>(`${server}/bot${token}/${method}`, request, maxAttempts));
  const post = <Result = { message_id?: number }>(
    method: string,
    members: object,
    more: Partial<HttpRequest> = {},
    maxAttempts?: number,
  ) => {
    const headers = { 'Content-Type': 'application/json' };
    // JSON.stringify leaves out undefined members, so optional parameters can be passed on as they
    // are. The spread comes last and adds a signal or a timeout.
    const request = { method: 'POST', headers, body: JSON.stringify(members), ...more };
    return call<Result>(method, request, maxAttempts);
  };
  // The throttled task includes the retries and their pauses. A message that waits for its next
  // attempt therefore holds back those behind it, and the order survives.
  const send = (method: string, members: object) => throttler.run(() => post(method, members));

  // Sends a file as a multipart form, in the same queue as the JSON sends. The form is built and
  // encoded only when its turn comes.
  const upload = (
    method: string,
    { fileId, bytes, filename }: TelegramMedia,
    [field, defaultName]: [field: string, defaultName: string],
    members: Record<string, string | undefined>,
  ) =>
    throttler.run(async () => {
      const form = new FormData();
      // FormData would turn undefined into the text "undefined", so absent members are skipped,
      // and empty ones with them.
      for (const [name, value] of Object.entries(members)) if (value) form.set(name, value);
      // An id goes out as a plain text field, bytes as a file part with a name.
      if (fileId) form.set(field, fileId);
      else if (bytes) form.set(field, new Blob([bytes]), filename || defaultName);
      const encoded = new Response(form); // chooses the boundary and writes it into the content type
      // Content type and body must come from the same Response, since the header names the
      // boundary that separates the parts in the body.
      return call(method, {
        method: 'POST',
        headers: { 'Content-Type': encoded.headers.get('content-type') ?? '' },
        body: new Uint8Array(await encoded.arrayBuffer()),
        timeoutMs: FILE_TIMEOUT_MS,
      });
    });

  return {
    // A getter reads the variable anew each time; a plain property would keep the undefined from
    // creation.
    get refusal() {
      return refusal;
    },
    getMe: () => call('getMe'),
    async getUpdates(offset, timeoutSec, signal) {
      const method = `getUpdates?offset=${offset}&timeout=${timeoutSec}`;
      // Telegram holds the request open for up to timeoutSec, so the client has to wait longer: 25
      // s gives 25 * 1000 + 5000 = 30000 ms, where the default of 20 s would cut the poll off.
      const answer = await call<TelegramUpdate[]>(method, {
        signal,
        timeoutMs: timeoutSec * 1000 + POLL_ALLOWANCE_MS,
      });
      // A missing result counts as a refusal even without ok: false. An empty list is truthy, so a
      // poll without news is not one.
      const isRefused = answer.ok === false || !answer.result;
      const description = hideSecrets(answer.description || 'Telegram refuses getUpdates', [token]);
      // An accepted poll clears the reason of an earlier refusal.
      refusal = isRefused ? { code: answer.error_code, description } : undefined;
      return answer.result ?? [];
    },
    sendMessage: (chatId, text, parseMode, threadId, replyTo, replyMarkup) =>
      send('sendMessage', {
        chat_id: chatId,
        text,
        parse_mode: parseMode || undefined,
        message_thread_id: threadId || undefined,
        reply_to_message_id: replyTo ? Number(replyTo) : undefined,
        reply_markup: replyMarkup,
      }),
    editMessageText: (chatId, messageId, text, parseMode, threadId, replyMarkup) =>
      send('editMessageText', {
        chat_id: chatId,
        message_id: Number(messageId),
        text,
        parse_mode: parseMode || undefined,
        message_thread_id: threadId || undefined,
        reply_markup: replyMarkup,
      }),
    // The count includes the running task. With one unfinished task the indicator queues behind
    // it; with two it is dropped.
    async sendChatAction(chatId, action, threadId) {
      if (throttler.tasks > 1) return; // an indicator must not delay queued answers
      const members = { chat_id: chatId, action, message_thread_id: threadId || undefined };
      // A single attempt, so that no retries or pauses add to the 3 s that answers may have to
      // wait.
      await throttler.run(() => post('sendChatAction', members, { timeoutMs: TYPING_TIMEOUT_MS }, 1));
    },
    answerCallbackQuery: (callbackQueryId) =>
      send('answerCallbackQuery', { callback_query_id: callbackQueryId }),
    setMessageReaction: (chatId, messageId, emoji) =>
      send('setMessageReaction', {
        chat_id: chatId,
        message_id: Number(messageId),
        reaction: [{ type: 'emoji', emoji }],
      }),
    async getFile(fileId, signal) {
      // Not throttled, so looking up a file does not wait behind queued sends.
      const { result } = await post<{ file_path?: string }>('getFile', { file_id: fileId }, { signal });
      return result ?? null;
    },
    async downloadFile(filePath, signal) {
      const address = `${server}/file/bot${token}/${filePath}`;
      // Bypasses tgRequest, because the body is the file itself and not a JSON answer. A failure
      // is therefore not retried here.
      const { bytes } = await safely(sendRequest(address, { timeoutMs: FILE_TIMEOUT_MS, signal }));
      return new Uint8Array(bytes);
    },
    // Parameters are named like the API's fields, so that shorthand puts them into the form. The
    // empty filename makes upload fall back to the default name.
    sendPhoto: (chat_id, media, caption, parse_mode, message_thread_id) =>
      upload('sendPhoto', { ...media, filename: '' }, ['photo', 'photo.jpg'], {
        chat_id,
        caption,
        parse_mode,
        message_thread_id,
      }),
    sendDocument: (chat_id, media, caption, parse_mode, message_thread_id) =>
      upload('sendDocument', media, ['document', 'file.bin'], {
        chat_id,
        caption,
        parse_mode,
        message_thread_id,
      }),
    sendSticker: (chat_id, media, message_thread_id) =>
      upload('sendSticker', { ...media, filename: '' }, ['sticker', 'sticker.webp'], {
        chat_id,
        message_thread_id,
      }),
  };
}

/** One call with retries, for a busy server and for a lack of answers. Everything else is up to the caller. */
export async function tgRequest<Result>(
  url: string,
  request: Partial<HttpRequest> = {},
  maxAttempts = 3,
): Promise<TelegramAnswer<Result>> {
  // Has no end condition: it ends by return or throw, at the latest in the attempt for which
  // isLast is true.
  for (let attempt = 1; ; attempt++) {
    const isLast = attempt >= maxAttempts || request.signal?.aborted;
    try {
      const response = await sendRequest(url, { timeoutMs: TIMEOUT_MS, ...request });
      const answer = parseRecord(response.text()) as TelegramAnswer<Result> | undefined;
      // Thrown inside the try, so a body that is no JSON record is retried like a lost connection.
      if (!answer) throw errorOf(FAILURES.noBotAnswer, { status: response.status });
      // Other refusals return at once. A 429 is returned on the last attempt, so the caller still
      // sees its code.
      if (answer.error_code !== TOO_MANY_REQUESTS || isLast) return answer;
      // The time is in seconds. Without one the attempt number serves: 1 s after the first, 2 s
      // after the second.
      await pause((answer.parameters?.retry_after ?? attempt) * 1000, request.signal);
    } catch (error) {
      // The signal is checked again, because it may have been aborted since isLast was computed.
      if (isLast || request.signal?.aborted) throw error;
      await pause(attempt * 1000, request.signal);
    }
  }
}
