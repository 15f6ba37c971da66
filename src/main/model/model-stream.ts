import { findWrittenCalls, type AgentOptions } from '../../platform/agent';
import {
  findLeftOut,
  streamChat,
  textOfMessage,
  type AnswerEvent,
  type AssistantMessage,
  type CallOptions,
  type Message,
} from '../../platform/llm';
import { FAILURES, isFailure } from '../../shared/failures';
import { mcpManager } from '../mcp/mcp-manager';
import { inWindowLanguage, type Sentence } from '../settings/window-language';
import { buildCustomModel, resolveProviderConfig, type ModelSetting } from './model-access';
import { CUT_OFF, NOT_WRITTEN, ONLY_THOUGHTS, readOnly } from './model-texts';
import { requestHeaders } from './request-headers';
import { tokensReadOfLonger } from './unread-prompt';

/** How long a call waits for its model where nobody looks on. */
export const UNATTENDED_PATIENCE_MS = 15 * 60_000;

interface StreamOptions extends Pick<CallOptions, 'takenIds' | 'onWaiting'> {
  /** How long a call waits for its model. Asked for each call. */
  getPatienceMs?: () => number | undefined;
  /** Nobody sees the calls of the agent, and small models say "Written" also after a refusal. */
  isUnattended?: boolean;
}

/** The model calls of an agent. */
export function modelStreamOf(
  setting: ModelSetting,
  { getPatienceMs, isUnattended, ...shared }: StreamOptions = {},
): AgentOptions['stream'] {
  const headers = requestHeaders('Marigrove AI Lab');
  return async function* (model, context, options) {
    // Getters: somebody may correct the address or the key while a run goes on, or a call waits for its model.
    const asked = {
      ...model,
      get baseUrl() {
        return buildCustomModel(setting).baseUrl;
      },
    };
    const callOptions = {
      ...options,
      ...shared,
      headers,
      patienceMs: getPatienceMs?.(),
      get apiKey() {
        return resolveProviderConfig(setting).apiKey;
      },
    };
    for await (const event of streamChat(asked, context, callOptions)) {
      if (event.type === 'done') {
        const { message } = event;
        const { tools = [] } = context;
        if (!message.errorMessage) mcpManager.noteLeftOut(model.id, tools, findLeftOut(asked, tools));
        const text = textOfMessage(message);
        const hasText = text.trim() !== '';
        const isCall = findWrittenCalls(text, tools) !== undefined; // with a notice behind it, it would be none
        const isAnswer = message.stopReason === 'stop' && hasText && !isCall;
        const tokensRead = isAnswer ? tokensReadOfLonger(context, message) : undefined;
        if (message.stopReason === 'length' && !isCall)
          yield addNotice(message, hasText ? CUT_OFF : ONLY_THOUGHTS);
        if (tokensRead) yield addNotice(message, readOnly(tokensRead));
        if (isAnswer && isUnattended && isRefusedWrite(context.messages.at(-1)))
          yield addNotice(message, NOT_WRITTEN);
      }
      yield event;
    }
  };
}

const isRefusedWrite = (message?: Message): boolean =>
  message?.role === 'toolResult' && isFailure(textOfMessage(message), FAILURES.notSeen);

/**
 * Adds a line that says why an answer is not to be relied on. As a part of the answer, it also reaches chat apps and the
 * results of tasks, and stays in the conversation.
 */
function addNotice(message: AssistantMessage, notice: Sentence): AnswerEvent {
  const text = textOfMessage(message);
  const isInCode = (text.match(/^ {0,3}```/gm)?.length ?? 0) % 2 === 1;
  const delta = `${isInCode ? '\n```' : ''}${text ? '\n\n' : ''}⚠️ ${inWindowLanguage(notice)}`;
  const last = message.content.at(-1);
  if (last?.type === 'text') last.text += delta;
  else message.content.push({ type: 'text', text: delta });
  return { type: 'text_delta', delta, partial: message };
}
