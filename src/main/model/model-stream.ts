import { findWrittenCalls, type AgentOptions } from '../../platform/agent';
import {
  findLeftOut,
  streamChat,
  textOfMessage,
  type AnswerEvent,
  type AssistantMessage,
} from '../../platform/llm';
import { mcpManager } from '../mcp/mcp-manager';
import { inWindowLanguage, type Sentence } from '../settings/window-language';
import { buildCustomModel, resolveProviderConfig, type ModelSetting } from './model-access';
import { CUT_OFF, ONLY_THOUGHTS, readOnly } from './model-texts';
import { requestHeaders } from './request-headers';
import { tokensReadOfLonger } from './unread-prompt';
import { streamChatPatiently, type Waiting } from './wait-for-model';

interface StreamOptions extends Waiting {
  /** Ids of tool calls that must not appear again. */
  takenIds?: Set<string>;
  /** Whether a call waits some minutes for a model that cannot be reached or has too many calls. Asked for each call. */
  isPatient?: () => boolean;
}

/** The model calls of an agent. */
export function modelStreamOf(
  setting: ModelSetting,
  { takenIds, isPatient, ...waiting }: StreamOptions = {},
): AgentOptions['stream'] {
  const headers = requestHeaders('Marigrove AI Lab');
  return async function* (model, context, options) {
    // Read before each call: somebody may correct the address or the key while a run goes on, or waits for its model.
    let asked = model;
    const call = () => {
      const { apiKey } = resolveProviderConfig(setting);
      asked = { ...model, baseUrl: buildCustomModel(setting).baseUrl };
      return streamChat(asked, context, { ...options, apiKey, headers, takenIds });
    };
    const events = isPatient?.() ? streamChatPatiently(call, options.signal, waiting) : call();
    for await (const event of events) {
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
      }
      yield event;
    }
  };
}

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
