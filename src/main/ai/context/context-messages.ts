import { NO_USAGE, type AssistantMessage, type ImageBlock, type Message } from '../../../platform/llm';
import type { StoredMessage } from '../../../platform/session-files';
import type { ModelMessage } from '../../../shared/types/chat';
import { isRecord, numberOr, textOr } from '../../../shared/values';
import { log } from '../../logging/logger';
import type { ModelSetting } from '../../model/model-access';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import type { SentFiles } from '../../sessions/session-records';
import { datesOf } from './question-dates';
import { readEarlierPictures, withAttached } from './sent-files';

const logger = log.scope('ai-agent');

/** A summary names the files of that many messages, or hundreds of them would fill a small context window. */
const MAX_REPLACED = 50;

/** A message of a conversation that has no session file, as the caller passes it. */
export type PlainMessage =
  | (ModelMessage & {
      tool_calls?: { id: string; function: { name: string; arguments: string } }[];
    })
  | { role: 'tool'; content?: string; tool_call_id?: string };

/**
 * The message history for the model, without the current question. The session takes precedence over `messages`,
 * because only it contains compactions and answers that no window has received.
 */
export async function buildContextFromSession(
  session: MarigroveSessionManager | undefined,
  messages: readonly PlainMessage[],
  model: ModelSetting,
  /** Compactions that this model does not need, by the ids of their entries. */
  opened?: ReadonlySet<string>,
): Promise<Message[]> {
  const lastUserMessage = messages.findLast(({ role }) => role === 'user');
  if (!session) return buildFallbackContext(messages, lastUserMessage);
  try {
    const question = session.findNewQuestion();
    const history = session.buildSessionContext(opened).messages.filter((message) => message !== question);
    const sent = session.getSentFiles();
    if (question) sent.delete(question);
    const pictures = await readEarlierPictures(history, sent, model);
    const context = convertSessionContextToMessages({ messages: history }, sent, pictures);
    logger.debug('Using SessionManager context:', context.length);
    return context;
  } catch (error) {
    logger.warn('buildSessionContext failed, falling back to frontend messages:', error);
    return buildFallbackContext(messages, lastUserMessage);
  }
}

/** `lastUserMessage` is left out, because it becomes the prompt. It has to be the same object as in `messages`. */
export function buildFallbackContext(
  messages: readonly PlainMessage[],
  lastUserMessage: PlainMessage | undefined,
): Message[] {
  const said = messages.filter(({ role }) => role !== 'system');
  const end = lastUserMessage ? said.lastIndexOf(lastUserMessage) : -1;
  return (end < 0 ? said : said.slice(0, end)).map(fromPlainMessage);
}

function fromPlainMessage(message: PlainMessage): Message {
  const { role, content: text = '' } = message;
  const timestamp = Date.now();
  if (role === 'tool') {
    const toolCallId = message.tool_call_id ?? '';
    const content = [{ type: 'text' as const, text }];
    return { role: 'toolResult', toolCallId, toolName: '', content, isError: false, timestamp };
  }
  if (role !== 'assistant') return { role: 'user', content: text, timestamp };
  const { tool_calls: calls } = message;
  const content: AssistantMessage['content'] = text || !calls ? [{ type: 'text', text }] : [];
  for (const { id, function: called } of calls ?? []) {
    const args: unknown = JSON.parse(called.arguments || '{}');
    content.push({ type: 'toolCall', id, name: called.name, arguments: isRecord(args) ? args : {} });
  }
  return {
    role,
    content,
    api: 'openai-completions',
    provider: 'marigrove-custom',
    model: '',
    usage: NO_USAGE,
    stopReason: calls ? 'toolUse' : 'stop',
    timestamp,
  };
}

/**
 * Converts stored messages to messages of the agent. Content blocks are not validated, although an abort or an older
 * version may have left incomplete ones: the LLM client repairs what an endpoint would reject. A question begins with its
 * date, where that is another one; answers have none, because models would copy it. Each question ends with the names of its
 * files, and the summary of a compaction with those of the messages that it replaces.
 */
export function convertSessionContextToMessages(
  { messages }: { messages: readonly StoredMessage[] },
  sent: ReadonlyMap<StoredMessage, SentFiles> = new Map(),
  pictures: ReadonlyMap<StoredMessage, ReadonlyMap<string, ImageBlock>> = new Map(),
): Message[] {
  const kept = new Set(messages);
  const replaced = [...sent]
    .filter(([message]) => !kept.has(message))
    .map(([, files]) => files)
    .slice(-MAX_REPLACED);
  const dates = datesOf(messages);
  return messages.map((stored) => {
    const message = fromStoredMessage(stored, dates.get(stored));
    if (message.role !== 'user' || typeof message.content !== 'string') return message;
    const files = stored.role === 'compactionSummary' ? replaced : [sent.get(stored) ?? {}];
    const shown = pictures.get(stored);
    const text = withAttached(message.content, files, (path) => shown?.has(path) ?? false);
    return { ...message, content: shown ? [{ type: 'text', text }, ...shown.values()] : text };
  });
}

function fromStoredMessage(stored: StoredMessage, date?: string): Message {
  const timestamp = stored.timestamp ?? Date.now();
  switch (stored.role) {
    case 'compactionSummary': {
      const summary = textOr(stored.summary, textOr(stored.content, '[Previous conversation summary]'));
      const content = `[Previous conversation summary (compacted)]:\n${dated(summary, date)}`;
      return { role: 'user', content, isPreface: true, timestamp };
    }
    case 'toolResult': {
      const { toolCallId = '', toolName = '', isError = false } = stored;
      return { role: 'toolResult', toolCallId, toolName, content: blocksOf(stored), isError, timestamp };
    }
    case 'assistant':
      return {
        role: 'assistant',
        content: blocksOf(stored),
        api: stored.api ?? 'openai-completions',
        provider: stored.provider ?? 'marigrove-custom',
        model: stored.model ?? '',
        usage: {
          ...NO_USAGE,
          input: numberOr(stored.usage?.input, 0),
          output: numberOr(stored.usage?.output, 0),
          totalTokens: numberOr(stored.usage?.totalTokens, 0),
        },
        ...(stored.endpoint && { endpoint: stored.endpoint }),
        stopReason: BROKEN_OFF.find((reason) => reason === stored.stopReason) ?? 'stop',
        timestamp,
      };
    case 'user':
      return { role: 'user', content: dated(userText(stored.content), date), timestamp };
    default:
      return { role: 'user', content: userText(stored.content), isPreface: true, timestamp };
  }
}

const BROKEN_OFF = ['aborted', 'error'] as const;

const dated = (text: string, date?: string): string => (date ? `${date}\n${text}` : text);

function blocksOf<Block>({ content }: StoredMessage): Block[] {
  const blocks: unknown = Array.isArray(content) ? content : [{ type: 'text', text: textOr(content, '') }];
  return blocks as Block[];
}

const userText = (content: unknown): string =>
  typeof content === 'string' ? content : (JSON.stringify(content) ?? '');
