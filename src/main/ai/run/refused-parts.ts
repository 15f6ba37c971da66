import type { AgentOptions } from '../../../platform/agent';
import type { AssistantMessage, Message, UserMessage } from '../../../platform/llm';
import { log } from '../../logging/logger';
import { isContextOverflowError, isRequestTooLarge } from '../../model/context-overflow';
import { isDeclined } from '../../model/declined-content';
import { markNotShown } from '../context/sent-files';
import { findUnanswered } from '../context/unanswered-questions';

/**
 * Repeats a refused request once, without the pictures of earlier questions and without the questions that have no answer. Each
 * of them may be the reason, and would end the conversation. The rest of the run goes on like that; the next one tries again
 * with all of it. `question` is the content of the one that is asked now, whose own pictures are sent in any case.
 */
export function withoutRefusedParts(
  stream: AgentOptions['stream'],
  question: UserMessage['content'],
): AgentOptions['stream'] {
  const own = new Set<unknown>(typeof question === 'string' ? [] : question);
  let hasPictures = true;
  let hasUnanswered = true;
  const leaveOut = (messages: Message[]): Message[] => {
    const unanswered = hasUnanswered ? new Set() : findUnanswered(messages);
    const rest = messages.filter((message) => !unanswered.has(message));
    return hasPictures ? rest : rest.map((message) => withoutPictures(message, own));
  };

  return async function* (model, context, options) {
    const messages = leaveOut(context.messages);
    for await (const event of stream(model, { ...context, messages }, options)) {
      const refusal = event.type === 'done' && refusalOf(event.message);
      if (refusal) {
        hasPictures = false;
        hasUnanswered &&= isContextOverflowError(refusal) || isRequestTooLarge(refusal); // a summary makes more room
        const rest = leaveOut(messages);
        if (rest.length < messages.length || rest.some((message, index) => message !== messages[index])) {
          log
            .scope('ai-agent')
            .warn('Trying again without earlier pictures and unanswered questions:', refusal);
          yield* stream(model, { ...context, messages: rest }, options);
          return;
        }
      }
      yield event;
    }
  };
}

function withoutPictures(message: Message, own: ReadonlySet<unknown>): Message {
  if (message.role !== 'user' || typeof message.content === 'string') return message;
  const content = message.content.filter((block) => block.type === 'text' || own.has(block));
  if (content.length === message.content.length) return message;
  const marked = content.map((block) =>
    block.type === 'text' ? { ...block, text: markNotShown(block.text) } : block,
  );
  return { ...message, content: marked };
}

/** The endpoint has refused the request itself: its key, the credit and its limits are not the reason. */
const refusalOf = ({ content, errorMessage = '' }: AssistantMessage): string =>
  content.length === 0 && (/^(4(?!0[128]|29)\d\d|500)\b/.test(errorMessage) || isDeclined(errorMessage))
    ? errorMessage
    : '';
