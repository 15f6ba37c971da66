import { memo } from 'react';

import { isPicture } from '../../../../../shared/sent-file-parts';
import type { ChatMessage, HilAnswer, MessagePart } from '../../../../../shared/types/messages';
import type { MessageDensity } from '../../../../../shared/types/settings';
import { EChartsBlock } from '../../reading/markdown/charts/EChartsBlock';
import { MarkdownRenderer } from '../../reading/markdown/MarkdownRenderer';
import { HilCard } from '../cards/question/HilCard';
import { ToolCall } from '../tools/ToolCall';
import { ErrorMessageCard } from './ErrorMessageCard';
import { MessageImageThumbnail } from './MessageImageThumbnail';
import { SentFile } from './SentFile';
import { ThinkingBlock } from './ThinkingBlock';
import { UserTextContent } from './UserTextContent';

/**
 * Props that the list passes to all messages. The functions must be stable, so that memo can skip unchanged messages.
 */
export interface ReadingProps {
  density?: MessageDensity;
  /** Takes the person's answer to a question of the agent. */
  onHilSubmit?: (callId: string, answer: HilAnswer) => Promise<boolean>;
  onOpenSubagentSidebar?: (subagentId: string) => void;
  onOpenFilePreview?: (path: string) => void;
  onOpenWebPreview?: (url: string) => void;
}

interface MessagePartViewProps extends ReadingProps {
  part: MessagePart;
  /** All parts of the message, which a text of the person needs; absent in an answer, where they change all the time. */
  siblings?: MessagePart[];
  messageId: string;
  role: ChatMessage['role'];
  /** More of it is still to come. */
  isStreaming: boolean;
  noPadding: boolean;
}

export const MessagePartView = memo(function MessagePartView({
  part,
  siblings = [part],
  messageId,
  role,
  isStreaming,
  noPadding,
  density,
  onHilSubmit,
  onOpenSubagentSidebar,
  onOpenWebPreview,
}: MessagePartViewProps) {
  switch (part.type) {
    case 'text':
      if (role === 'user') return <UserTextContent text={part.text} parts={siblings} />;
      return (
        <>
          <MarkdownRenderer
            content={part.text}
            isStreaming={isStreaming}
            density={density}
            noPadding={noPadding}
            onOpenWebPreview={onOpenWebPreview}
          />
          {isStreaming && (
            <div className={noPadding ? undefined : 'reading-inset'}>
              <i className="caret" />
            </div>
          )}
        </>
      );
    case 'reasoning':
      return <ThinkingBlock text={part.text} isStreaming={isStreaming} noPadding={noPadding} />;
    case 'tool_call':
      return (
        <ToolCall
          part={part}
          onHilSubmit={onHilSubmit}
          onOpenSubagentSidebar={onOpenSubagentSidebar}
          noPadding={noPadding}
        />
      );
    case 'image':
      return isPicture(part) ? (
        <MessageImageThumbnail path={part.path} messageId={messageId} />
      ) : (
        <SentFile path={part.path} parts={siblings} />
      );
    case 'error':
      return <ErrorMessageCard part={part} />;
    case 'echarts':
      return <EChartsBlock jsonString={part.config} />;
    case 'hil':
      return <HilCard {...part} type={part.hilType} onSubmit={onHilSubmit} noPadding={noPadding} />;
    default:
      return null; // a later version may have stored kinds that this one does not know
  }
});
