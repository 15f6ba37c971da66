import { memo } from 'react';

import type { Deliverable } from '../../../../../shared/types/deliverables';
import type { ChatMessage, ToolCallPart } from '../../../../../shared/types/messages';
import { useText } from '../../../lib/language';
import { PartErrorBoundary } from '../../ui/PartErrorBoundary';
import { InlineDeliverables } from '../cards/deliverables/InlineDeliverables';
import { groupForFinalAnswer, groupMessageParts, isGroupable, type MessageBlock } from '../message-parts';
import { MessagePartView, type ReadingProps } from './MessagePartView';
import { ProcessTraceAccordion } from './ProcessTraceAccordion';
import { ToolCallGroupAccordion } from './ToolCallGroupAccordion';

/** For screen readers, which tell a question from its answer by it. */
const AUTHOR = {
  en: { user: 'Your message', assistant: 'Answer', system: 'Notice' },
  zh: { user: '你的消息', assistant: '回答', system: '提示' },
};

const TEXT = {
  en: { brokenOff: 'Interrupted: this answer is not complete' },
  zh: { brokenOff: '已中断，回答不完整' },
};

interface MessageBubbleProps extends ReadingProps {
  message: ChatMessage;
  /** Nothing follows it in the list. */
  isLast: boolean;
  /** The conversation is being answered. */
  isLastMessageStreaming: boolean;
  /** Deliverables of the reply, shown below it. */
  deliverables: Deliverable[];
}

/**
 * One user message or one whole reply. While a reply is streaming, all its parts are visible; afterwards the steps
 * before the answer are collapsed. The answer keeps its React key, so that it does not remount or jump then.
 */
export const MessageBubble = memo(function MessageBubble({
  message: { id, role, parts, hasBrokenOff },
  isLast,
  isLastMessageStreaming,
  deliverables,
  ...reading
}: MessageBubbleProps) {
  const isStreaming = isLast && isLastMessageStreaming && role === 'assistant';

  const isGrowingAt = (index: number | undefined) => isStreaming && index === parts.length - 1;
  const renderCalls = (calls: ToolCallPart[], indices: number[], noPadding: boolean) => (
    <PartErrorBoundary key={indices[0]} resetOn={parts}>
      <ToolCallGroupAccordion
        parts={calls}
        isGrowing={isGrowingAt(indices.at(-1))}
        onOpenSubagentSidebar={reading.onOpenSubagentSidebar}
        noPadding={noPadding}
      />
    </PartErrorBoundary>
  );
  const renderBlock = (block: MessageBlock, { noPadding } = { noPadding: false }) => {
    if (block.type === 'tool_group') return renderCalls(block.parts, block.originalIndices, noPadding);
    const { part, originalIndex } = block;
    // A single call is rendered like a group, so that its card keeps its state when another call joins it.
    if (isGroupable(part)) return renderCalls([part], [originalIndex], noPadding);
    return (
      <PartErrorBoundary key={originalIndex} resetOn={part}>
        <MessagePartView
          {...reading}
          part={part}
          siblings={role === 'user' ? parts : undefined}
          messageId={id}
          role={role}
          isStreaming={isGrowingAt(originalIndex)}
          noPadding={noPadding}
        />
      </PartErrorBoundary>
    );
  };

  const author = useText(AUTHOR);
  const text = useText(TEXT);
  const blocks = groupMessageParts(parts);
  return (
    <article className="message" aria-label={author[role]} data-message-id={id} data-message-role={role}>
      {isStreaming
        ? blocks.map((block) => renderBlock(block))
        : groupForFinalAnswer(blocks).map((item) =>
            item.type === 'block' ? (
              renderBlock(item.block)
            ) : (
              <ProcessTraceAccordion key="trace" blocks={item.blocks} renderBlock={renderBlock} />
            ),
          )}
      {hasBrokenOff && !isStreaming && (
        <p className="reading-inset py-1 text-xs text-faint">{text.brokenOff}</p>
      )}
      {role === 'assistant' && deliverables.length > 0 && (
        <PartErrorBoundary resetOn={deliverables}>
          <InlineDeliverables deliverables={deliverables} onOpenFilePreview={reading.onOpenFilePreview} />
        </PartErrorBoundary>
      )}
    </article>
  );
});
