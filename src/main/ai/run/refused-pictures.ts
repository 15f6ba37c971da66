import type { AgentOptions } from '../../../platform/agent';
import type { AssistantMessage, ImageBlock, Message, TextBlock, UserMessage } from '../../../platform/llm';
import { log } from '../../logging/logger';
import { isContextOverflowError } from '../../model/context-overflow';

interface Refusals {
  /** The content of the question, whose own pictures are sent in any case. */
  question: UserMessage['content'];
  /** Called when the model has answered without the earlier pictures. */
  onRefused: () => void;
}

/**
 * Repeats a refused request without the pictures of earlier questions, or they would end the conversation: a model may take
 * none of them, or not that many.
 */
export function withoutRefusedPictures(
  stream: AgentOptions['stream'],
  { question, onRefused }: Refusals,
): AgentOptions['stream'] {
  const own = new Set<unknown>(question);
  const isKept = (block: TextBlock | ImageBlock) => block.type === 'text' || own.has(block);
  const leaveOut = (message: Message): Message => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    return message.content.every(isKept) ? message : { ...message, content: message.content.filter(isKept) };
  };
  let areRefused = false;

  return async function* (model, context, options) {
    const lighter = { ...context, messages: context.messages.map(leaveOut) };
    const isSame = lighter.messages.every((message, index) => message === context.messages[index]);
    let refusal = '';
    for await (const event of stream(model, areRefused ? lighter : context, options)) {
      const canRepeat = event.type === 'done' && !areRefused && !isSame && isRefusal(event.message);
      if (canRepeat) refusal = event.message.errorMessage ?? '';
      else yield event;
    }
    if (!refusal) return;
    log.scope('ai-agent').warn('Trying again without earlier pictures:', refusal);
    for await (const event of stream(model, lighter, options)) {
      if (event.type === 'done' && !event.message.errorMessage) {
        areRefused = true;
        if (isLasting(refusal)) onRefused();
      }
      yield event;
    }
  };
}

/**
 * The endpoint has refused the request itself: its key, the credit and its limits are not the reason. Some local servers
 * answer pictures with 500.
 */
const isRefusal = ({ content, errorMessage = '' }: AssistantMessage): boolean =>
  content.length === 0 && /^(4(?!0[128]|29)\d\d|500)\b/.test(errorMessage);

/**
 * Whether the model will refuse the pictures next time, too. After a compaction there may be room for them, and a server that
 * only says that something broke may have been restarting.
 */
const isLasting = (refusal: string): boolean =>
  !isContextOverflowError(refusal) &&
  (!refusal.startsWith('500') || /image|vision|multimodal|mmproj/i.test(refusal));
