/*
 * Renders the messages of the shown conversation in a plain scrolling log, without folding.
 * Messages and status come from subscriptions to the open conversation, and the props carry
 * display settings and the callbacks for tool calls. The status and pending confirmations follow
 * after the last message.
 */
import type { HilAnswer } from '../../../../../shared/types/messages';
import type { Language, MessageDensity } from '../../../../../shared/types/settings';
import { useMessages, useShownConversation } from '../../../hooks/chat/open-conversations';
import { PendingConfirmations } from '../cards/confirmation/PendingConfirmations';
import { StatusIndicator } from '../cards/confirmation/StatusIndicator';
import { MarkdownRenderer } from '../markdown/MarkdownRenderer';
import { ToolCall } from '../tools/ToolCall';

interface ConversationMessagesProps {
  density: MessageDensity;
  language: Language;
  isCompacting: boolean;
  compactedMessageIds: ReadonlySet<string>;
  onHilSubmit: (callId: string, answer: HilAnswer) => Promise<void>;
  onOpenSubagentSidebar: (id: string) => void;
  onOpenFilePreview: (path: string) => void;
  onOpenWebPreview: (url: string) => void;
}

/** Every message as it is, until the list with its folds is there. */
export function ConversationMessages({ language, density, ...on }: ConversationMessagesProps) {
  // `on` holds every prop except language and density, and goes to each tool call as a whole. A
  // prop added to the interface therefore reaches `ToolCall` without further changes.
  const messages = useMessages();
  const status = useShownConversation((conversation) => conversation.status);
  return (
    <div
      role="log"
      aria-busy={status === 'submitted' || status === 'streaming'}
      className="h-full space-y-6 overflow-y-auto px-4 pt-6 pb-48"
    >
      {messages
        .filter(({ isMeta }) => !isMeta)
        .map(({ id, role, parts }) => (
          <div key={id} data-message-id={id} data-message-role={role}>
            {parts.map((part, index) => {
              // The index serves as key because it only has to be unique within one message; it
              // stays right as long as parts are added at the end.
              if (part.type === 'tool_call') return <ToolCall key={index} part={part} {...on} />;
              // A part without text yields `false`, for which React renders nothing.
              return 'text' in part && <MarkdownRenderer key={index} content={part.text} density={density} />;
            })}
          </div>
        ))}
      <StatusIndicator status={status} language={language} />
      <PendingConfirmations language={language} />
    </div>
  );
}
