import type { AgentOptions } from '../../../platform/agent';
import type { AssistantMessage, Message, UserMessage } from '../../../platform/llm';
import { log } from '../../logging/logger';
import { isContextOverflowError } from '../../model/context-overflow';
import { isDeclined } from '../../model/declined-content';
import { estimateMessagesTokens } from '../../model/token-estimation';
import { markNotShown } from '../context/sent-files';
import { findUnanswered, type WithWork } from '../context/unanswered-questions';

interface Refusals {
  /** The content of the question, whose own pictures are sent in any case. */
  question: UserMessage['content'];
  /** Called when the model has answered without the earlier pictures or questions, and would refuse them next time, too. */
  onRefused: (part: RefusedPart, refusal: string) => void;
}

/**
 * What can be left out: the pictures of earlier questions, earlier questions without an answer, and those whose work has failed
 * or was stopped after its first tools.
 */
export type RefusedPart = 'pictures' | 'questions' | 'unfinished work';

interface Refusal {
  part: RefusedPart;
  refusal: string;
}

/**
 * Repeats a refused request without those earlier parts that the refusal may be about, or they would end the conversation: a
 * model may take no pictures, or not that many, and a provider's filter may have declined a question.
 */
export function withoutRefusedParts(
  stream: AgentOptions['stream'],
  { question, onRefused }: Refusals,
): AgentOptions['stream'] {
  const own = new Set<unknown>(typeof question === 'string' ? [] : question);
  let refused: Refusal[] = [];
  const leaveOut = (messages: Message[], { part, refusal }: Refusal): Message[] => {
    if (part === 'pictures') return withoutPictures(messages, own);
    const unanswered = findUnanswered(messages, leftOutWork(part, refusal));
    return messages.filter((message) => !unanswered.has(message));
  };

  return async function* (model, context, options) {
    let messages = refused.reduce(leaveOut, context.messages);
    const known = refused.length;
    for (let isOver = false; !isOver;) {
      isOver = true;
      for await (const event of stream(model, { ...context, messages }, options)) {
        if (event.type === 'done') {
          const refusal = refusalOf(event.message);
          const next = partsIn(refusal)
            .filter((part) => refused.every((one) => one.part !== part))
            .map((part) => ({ part, refusal }))
            .find((one) => canHelp(one, messages, leaveOut(messages, one)));
          if (next) {
            log.scope('ai-agent').warn(`Trying again without earlier ${next.part}:`, refusal);
            refused = [...refused, next];
            messages = leaveOut(messages, next);
            isOver = false;
            break;
          }
          const cause = refused.slice(known).at(-1);
          if (event.message.errorMessage) refused = refused.slice(0, known);
          else if (cause && isLasting(cause)) onRefused(cause.part, cause.refusal);
        }
        yield event;
      }
    }
  };
}

/** What tools have done stays, or the model would do it again: unless their results may be what is refused. */
export function leftOutWork(part: RefusedPart, refusal: string): WithWork {
  const withStoppedWork = part === 'unfinished work';
  return { withFailedWork: withStoppedWork || isDeclined(refusal), withStoppedWork };
}

/** Whether a request without this part is another one, and after a context overflow also a much shorter one. */
function canHelp({ part, refusal }: Refusal, messages: Message[], rest: Message[]): boolean {
  if (part === 'questions' && isContextOverflowError(refusal)) {
    return estimateMessagesTokens(rest) < estimateMessagesTokens(messages) / 2;
  }
  return rest.length < messages.length || rest.some((message, index) => message !== messages[index]);
}

function withoutPictures(messages: Message[], own: ReadonlySet<unknown>): Message[] {
  return messages.map((message) => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    const content = message.content.filter((block) => block.type === 'text' || own.has(block));
    if (content.length === message.content.length) return message;
    const marked = content.map((block) =>
      block.type === 'text' ? { ...block, text: markNotShown(block.text) } : block,
    );
    return { ...message, content: marked };
  });
}

/** The parts that this refusal may be about, the likelier one first. Some local servers answer pictures with 500. */
function partsIn(refusal: string): RefusedPart[] {
  if (!refusal) return [];
  if (refusal.startsWith('500')) return ['pictures'];
  if (PICTURES.test(refusal) || isContextOverflowError(refusal)) return ['pictures', 'questions'];
  const isOfContent = OF_CONTENT.test(refusal) || isDeclined(refusal);
  return isOfContent ? ['questions', 'pictures', 'unfinished work'] : ['questions', 'pictures'];
}

/** Filters and firewalls refuse with these, and some do not say why. */
const OF_CONTENT = /^4(00|03|22)\b/;

const PICTURES = /image|picture|\bvision|multimodal|mmproj|图片|图像|多模态/i;

/** The endpoint has refused the request itself: its key, the credit and its limits are not the reason. */
const refusalOf = ({ content, errorMessage = '' }: AssistantMessage): string =>
  content.length === 0 && (/^(4(?!0[128]|29)\d\d|500)\b/.test(errorMessage) || isDeclined(errorMessage))
    ? errorMessage
    : '';

/** Anything else may pass: a server was restarting, a proxy was in the way, or a compaction makes room. */
function isLasting({ part, refusal }: Refusal): boolean {
  if (part !== 'pictures') return isDeclined(refusal) || isContextOverflowError(refusal);
  return !isContextOverflowError(refusal) && (refusal.startsWith('413') || PICTURES.test(refusal));
}
