import type { Agent } from '../../../platform/agent';
import { emptyAnswer, textOfMessage, type Message, type UserMessage } from '../../../platform/llm';
import { leaveOutMiddle } from '../../../shared/cut-text';
import { failureOf } from '../../goal/goal-runtime';
import { isContextOverflowError, isRequestTooLarge } from '../../model/context-overflow';
import type { RunCompaction } from '../compaction/run-compaction';

type Question = UserMessage['content'];

interface CompactedAgent {
  agent: Agent;
  compaction: RunCompaction;
  /** Gives the agent the context as it is after a compaction. */
  rebuildContext: () => Promise<void>;
  /** What still holds after a compaction, such as the date, and that nobody is there. */
  getLastingContext: () => string | Promise<string>;
  /** What the person has asked, as the conversation holds it. */
  askedText: string;
  /** Where commands run by now. The context of the question may name another folder. */
  getShellFolder: () => string | undefined;
  signal: AbortSignal;
  /** Also goes on after a context overflow error. In a window, the person sees the error and decides how to go on. */
  isUnattended?: boolean;
}

/** Prompts an agent, and again with the same question whenever its context had to be compacted in between. */
export function askThroughCompactions(run: CompactedAgent) {
  const { agent, compaction, signal, isUnattended } = run;
  /** The context of the first question is not stored, so a compaction takes it away. */
  let hasLostContext = false;
  const rebuildContext = async () => {
    await run.rebuildContext();
    hasLostContext = true;
  };

  /** Returns false when the run was stopped. */
  const compactIfDue = async (): Promise<boolean> => {
    if (await compaction.compactIfDue()) await rebuildContext();
    return !signal.aborted;
  };
  /** Resolves with whether the work was cut off by the length of its context, and has room again. */
  const makeRoom = async (): Promise<boolean> => {
    if (hasPaused(agent)) return compactIfDue();
    const failure = failureOf(agent.state.messages);
    const isTooLong = isContextOverflowError(failure) || isRequestTooLarge(failure);
    if (!isUnattended || !isTooLong || !(await compaction.recover(failure))) return false;
    await rebuildContext();
    return true;
  };
  const ask = async (question: Question): Promise<void> => {
    await agent.prompt(question);
    while (await makeRoom()) {
      const folder = run.getShellFolder();
      const note = folder ? `${CONTINUE}\nYour commands run in: ${folder}` : CONTINUE;
      await goOn(agent, continuationOf(question, run.askedText, agent.state.messages, note));
    }
    hasLostContext = false; // the question has brought it along
  };
  /** For what the program itself asks next, such as to go on with the goal. */
  const askOn = async (text: string): Promise<void> => {
    const inContext = async () => `${await run.getLastingContext()}\n\n${text}`;
    await agent.prompt(hasLostContext ? await inContext() : text);
    hasLostContext = false;
    while (await makeRoom()) await goOn(agent, `${CONTINUE}\n\n${await inContext()}`);
    hasLostContext = false;
  };
  return { ask, askOn, compactIfDue };
}

/** An agent that was aborted after a turn, while its tools had new results for the model. */
function hasPaused({ state }: Agent): boolean {
  const last = state.messages.findLast((message) => message.role === 'assistant');
  return last?.role === 'assistant' && last.stopReason === 'aborted';
}

/** Work that ends with the results of tools must not look as if the person had stopped it. */
function goOn(agent: Agent, question: Question): Promise<void> {
  const { state } = agent;
  const last = state.messages.findLast(
    (message) => message.role !== 'assistant' || textOfMessage(message).trim() !== '',
  );
  if (last?.role === 'toolResult') {
    const paused = { ...emptyAnswer(state.model), content: [{ type: 'text' as const, text: '(paused)' }] };
    state.messages = [...state.messages, paused];
  }
  return agent.prompt(question);
}

const CONTINUE = '【续跑】较早的对话已压缩。请从中断处继续完成下面的请求，不要重复已完成的工作。';

/**
 * The question again, because a compaction keeps neither its context nor, if it is replaced itself, its images. A long text that
 * still stands in the conversation loses its middle here.
 */
function continuationOf(
  question: Question,
  askedText: string,
  messages: readonly Message[],
  note: string,
): Question {
  const isKept = messages.some(
    ({ role, content }) => role === 'user' && textOfMessage({ content }).includes(askedText),
  );
  const shorten = (text: string) =>
    isKept ? text.replace(askedText, () => leaveOutMiddle(askedText)) : text;
  if (typeof question === 'string') return `${note}\n\n${shorten(question)}`;
  const shown = new Set(
    messages.flatMap(({ content }) =>
      typeof content === 'string' ? [] : content.map((block) => block.type === 'image' && block.data),
    ),
  );
  const rest = question
    .filter((block) => block.type === 'text' || !shown.has(block.data))
    .map((block) => (block.type === 'text' ? { ...block, text: shorten(block.text) } : block));
  return [{ type: 'text', text: note }, ...rest];
}
