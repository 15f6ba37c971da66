import type { AgentOptions, AgentState } from '../../../platform/agent';
import {
  type AnswerEvent,
  type AssistantMessage,
  type Message,
  textOfMessage,
  type UserMessage,
} from '../../../platform/llm';
import { FAILURES } from '../../../shared/failures';
import { QUOTE_HEADING } from '../../../shared/types/compaction';
import { isContextOverflowError, isRequestTooLarge } from '../../model/context-overflow';
import {
  countNextRequest,
  estimateMessagesTokens,
  estimateMessageTokens,
  estimateSystemOverhead,
} from '../../model/token-estimation';
import type { MarigroveSessionManager } from '../../sessions/session-manager';
import { halveResult } from '../../tool-results/limit-tool-result';
import type { RunCompaction } from '../compaction/run-compaction';

interface CompactedRun {
  state: AgentState;
  compaction: RunCompaction;
  /** The content of the question as it was sent, and its text as the conversation holds it. */
  question: UserMessage['content'];
  askedText: string;
  session?: MarigroveSessionManager;
}

/**
 * Makes room for the calls of a run: when one would be too long, by our count or because the model refuses it, a summary takes
 * the place of what the model has read, and the same call goes out. If that is not enough, the results that are new to the model
 * are cut to half until it takes them. It can read on by itself.
 */
export function withRoom(stream: AgentOptions['stream'], run: CompactedRun): AgentOptions['stream'] {
  return async function* (model, context, options) {
    const { state } = run;
    const reminder = context.messages.slice(state.messages.length);
    const makeRoomFor = async (tokens: number): Promise<boolean> => {
      if (!(await run.compaction.makeRoomFor(tokens))) return false;
      state.messages = withOwnWork(await run.compaction.buildHistory(), state.messages, run);
      return true;
    };
    const call = async function* (canCompact: boolean): AsyncGenerator<AnswerEvent> {
      const messages = [...state.messages, ...reminder];
      for await (const event of stream(model, { ...context, messages }, options)) {
        if (event.type === 'done') {
          const { message } = event;
          if (isTooLong(message)) {
            const isShorter = (canCompact && (await makeRoomFor(Infinity))) || halveNewResults(state);
            // A call that was stopped meanwhile ends as stopped, not as too long.
            if (isShorter || options?.signal?.aborted) return yield* call(false);
            message.errorMessage = nameLongest(message.errorMessage, state, run.question);
          }
          run.compaction.noteAnswer(message.usage?.input);
        }
        yield event;
      }
    };
    const isFirst = state.messages.at(-1)?.content === run.question; // room for it was made before
    if (!isFirst) await makeRoomFor(countNextRequest(state));
    yield* call(true);
  };
}

/** Returns whether there was anything to cut. */
function halveNewResults(state: AgentState): boolean {
  const before = state.messages;
  const answer = before.findLastIndex(({ role }) => role === 'assistant');
  state.messages = before.map((message, index) =>
    index > answer && message.role === 'toolResult' ? halveResult(message) : message,
  );
  return state.messages.some((message, index) => message !== before[index]);
}

const isTooLong = ({ content, errorMessage }: AssistantMessage): boolean =>
  content.length === 0 && (isContextOverflowError(errorMessage) || isRequestTooLarge(errorMessage));

/** The refusal with what is too long, of all that is left. A gateway that counts bytes has other measures. */
function nameLongest(refusal = '', state: AgentState, question: UserMessage['content']): string {
  if (!isContextOverflowError(refusal)) return refusal;
  const asked = estimateMessageTokens({ content: question });
  const parts = [
    { failure: FAILURES.messageTooLong, tokens: asked },
    { failure: FAILURES.toolsTooLong, tokens: estimateSystemOverhead(state) / 2 }, // that estimate is up to twice too high
    { failure: FAILURES.tooLongForModel, tokens: estimateMessagesTokens(state.messages) - asked },
  ];
  const longest = parts.reduce((one, other) => (other.tokens > one.tokens ? other : one));
  return `${longest.failure.text} (${refusal})`;
}

const CONTINUE = '【续跑】较早的对话已压缩。请从中断处继续完成下面的请求，不要重复已完成的工作。';

/**
 * The context after a compaction, with the work of this run as it was sent: the conversation holds the question without its
 * notes, and the prompts of a goal not at all. Where a summary takes the place of that work, the question stays, as does the
 * prompt to which the rest belongs.
 */
function withOwnWork(rebuilt: Message[], before: Message[], run: CompactedRun): Message[] {
  const own = before.slice(before.findLastIndex(({ content }) => content === run.question));
  if (own.length === 1) return [...rebuilt, ...own]; // a question on which no work was done is no part of the history
  const stored = own.filter((message, index) => index === 0 || message.role !== 'user');
  const keptCount = Math.min(stored.length, rebuilt.length - 1); // the first one is the summary
  const firstKept = stored[stored.length - keptCount];
  const start = firstKept ? own.indexOf(firstKept) : own.length;
  const [question, ...prompts] = own.slice(0, start).filter((message) => message.role === 'user');
  const [summary] = rebuilt;
  if (!question || !summary) return [...rebuilt.slice(0, rebuilt.length - keptCount), ...own];

  const folder = run.session?.getShellFolder(); // the context of the question may name another one
  const summarised = textOfMessage(summary).replace(QUOTE_HEADING + run.askedText, '');
  const content = [summarised, '', CONTINUE, folder && `Your commands now run in: ${folder}`]
    .filter((line) => line !== undefined)
    .join('\n');
  const preface = { role: 'user', content, isPreface: true, timestamp: summary.timestamp } as const;
  const [prompt] = prompts.slice(-1);
  const asked = prompt ? [{ ...question, isPreface: true as const }, prompt] : [question];
  return [preface, ...asked, ...own.slice(start)];
}
