import { FAILURES, isFailure } from '../../../../shared/failures';
import type { MessagePart, ToolCallPart } from '../../../../shared/types/messages';
import { readDraft } from '../../services/drafts';
import { getToolCardStatus } from './tools/tool-status';

/** A piece of a message that is rendered as one; the indices are the positions of its parts in the message. */
export type MessageBlock =
  | { type: 'single'; part: MessagePart; originalIndex: number }
  | { type: 'tool_group'; parts: ToolCallPart[]; originalIndices: number[] };

export type DisplayItem = { type: 'trace'; blocks: MessageBlock[] } | { type: 'block'; block: MessageBlock };

interface TraceCount {
  reasoning: number;
  tools: number;
}

/** Groups consecutive tool calls. */
export function groupMessageParts(parts: MessagePart[]): MessageBlock[] {
  const blocks: MessageBlock[] = [];
  for (const [originalIndex, part] of parts.entries()) {
    // Shown below the answer instead. The calls around it still count as consecutive.
    if (part.type === 'tool_call' && part.name === 'create_deliverable') continue;

    const last = blocks.at(-1);
    if (isGroupable(part) && last?.type === 'tool_group') {
      last.parts.push(part);
      last.originalIndices.push(originalIndex);
    } else if (isGroupable(part) && last?.type === 'single' && isGroupable(last.part)) {
      blocks[blocks.length - 1] = {
        type: 'tool_group',
        parts: [last.part, part],
        originalIndices: [last.originalIndex, originalIndex],
      };
    } else {
      blocks.push({ type: 'single', part, originalIndex });
    }
  }
  return blocks;
}

/** Whether a call asks the person something. One with wrong arguments is refused: nobody could ever answer it. */
export const isQuestion = ({ name, result = '' }: ToolCallPart): boolean =>
  name === 'ask_user' && !isFailure(result, FAILURES.invalidArguments);

/** False for a question to the person, which must stay visible and not be collapsed in a group. */
export const isGroupable = (part: MessagePart): part is ToolCallPart =>
  part.type === 'tool_call' && !isQuestion(part);

/** A question that has lapsed while the person was writing the answer, which can still be copied from there. */
const holdsUnsentAnswer = (block: MessageBlock): boolean =>
  block.type === 'single' &&
  block.part.type === 'tool_call' &&
  isQuestion(block.part) &&
  readDraft(`answer:${block.part.callId}`) !== undefined;

/** Whether it ends with a note that was not written. Small models often say that it was. */
function hasFailedToWrite(block: MessageBlock): boolean {
  const part = block.type === 'tool_group' ? block.parts.at(-1) : block.part;
  return (
    part?.type === 'tool_call' &&
    /^(?:(?:write|edit)_file|(?:create|update|publish)_canvas)$/.test(part.name) &&
    getToolCardStatus(part) === 'error'
  );
}

/**
 * Keeps the last text and everything after it visible, and collapses the steps before it into one trace item, but not a last call
 * that failed to write. Without a text, an error is all that a person has to read.
 */
export function groupForFinalAnswer(blocks: MessageBlock[]): DisplayItem[] {
  const findLast = (type: MessagePart['type']) =>
    blocks.findLastIndex((block) => block.type === 'single' && block.part.type === type);
  const textAt = findLast('text');
  const answerAt = textAt < 0 ? findLast('error') : textAt;
  const head = answerAt < 0 ? blocks : blocks.slice(0, answerAt);
  const lastCall = head.findLast((block) => block.type === 'tool_group' || isGroupable(block.part));
  const staysInView = (block: MessageBlock) =>
    holdsUnsentAnswer(block) || (block === lastCall && hasFailedToWrite(block));
  const steps = head.filter((block) => !staysInView(block));
  const { reasoning, tools } = countTrace(steps);
  const isTrace = reasoning + tools > 0;
  const inView = isTrace ? [...head.filter(staysInView), ...blocks.slice(head.length)] : blocks;
  return [
    ...(isTrace ? [{ type: 'trace' as const, blocks: steps }] : []),
    ...inView.map((block) => ({ type: 'block' as const, block })),
  ];
}

export function countTrace(blocks: MessageBlock[]): TraceCount {
  const count = { reasoning: 0, tools: 0 };
  for (const block of blocks) {
    if (block.type === 'tool_group') count.tools += block.parts.length;
    else if (block.part.type === 'tool_call') count.tools += 1;
    else if (block.part.type === 'reasoning') count.reasoning += 1;
  }
  return count;
}
