/** The members of Telegram's records that are read. */
export interface TelegramUpdate {
  update_id: number;
  message?: TelegramMessage;
  callback_query?: TelegramCallbackQuery;
}

export interface TelegramUser {
  id: number;
  username?: string;
  first_name?: string;
}

export interface TelegramMessage {
  message_id: number;
  chat: { id: number; type?: string };
  from?: TelegramUser;
  /** Set when somebody writes in the name of a chat or channel; `from` is then an id that everybody shares. */
  sender_chat?: { id: number };
  /** Of a forwarded message. Only the type "user" names its author. */
  forward_origin?: { type: string; date?: number; sender_user?: TelegramUser };
  text?: string;
  caption?: string;
  /** Seconds since the epoch. */
  date?: number;
  message_thread_id?: number;
  is_topic_message?: boolean;
  entities?: TelegramEntity[];
  photo?: { file_id: string }[];
  document?: { file_id: string; mime_type?: string; file_name?: string };
  sticker?: { file_id: string; emoji?: string };
}

export interface TelegramEntity {
  type: string;
  /** In UTF-16 code units. */
  offset: number;
  length: number;
  user?: TelegramUser;
}

export interface TelegramCallbackQuery {
  id: string;
  from: TelegramUser;
  /** The message with the button. */
  message?: Pick<TelegramMessage, 'message_id' | 'chat' | 'message_thread_id' | 'is_topic_message'>;
  data?: string;
}

export interface TelegramAnswer<Result = unknown> {
  ok?: boolean;
  result?: Result;
  error_code?: number;
  description?: string;
  parameters?: { retry_after?: number };
}
