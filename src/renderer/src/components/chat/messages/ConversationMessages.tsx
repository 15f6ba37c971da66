import { useMessages, useShownConversation, useShownId } from '../../../hooks/chat/open-conversations';
import { useMessageDeliverables } from '../../../hooks/chat/useDeliverables';
import { MessageList, type MessageListProps } from './MessageList';

type ConversationMessagesProps = Omit<
  MessageListProps,
  'conversationId' | 'messages' | 'status' | 'compactResult' | 'messageDeliverables'
>;

/** The conversation on screen. Only this is drawn anew while an answer streams, and nothing around it. */
export const ConversationMessages = (props: ConversationMessagesProps) => (
  <MessageList
    {...props}
    conversationId={useShownId()}
    messages={useMessages()}
    status={useShownConversation(({ status }) => status)}
    compactResult={useShownConversation(({ compactResult }) => compactResult)}
    messageDeliverables={useMessageDeliverables()}
  />
);
