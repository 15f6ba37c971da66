import { useMessages, useShownConversation, useShownId } from '../../../hooks/chat/open-conversations';
import { useMessageDeliverables } from '../../../hooks/chat/useDeliverables';
import { MessageList, type MessageListProps } from './MessageList';

type ConversationMessagesProps = Omit<
  MessageListProps,
  'conversationId' | 'messages' | 'status' | 'found' | 'compactResult' | 'messageDeliverables'
>;

/**
 * Messages of the conversation on screen. Subscribes to the state itself, so that a streaming answer re-renders
 * nothing else.
 */
export const ConversationMessages = (props: ConversationMessagesProps) => (
  <MessageList
    {...props}
    conversationId={useShownId()}
    messages={useMessages()}
    status={useShownConversation(({ status }) => status)}
    found={useShownConversation(({ found }) => found)}
    compactResult={useShownConversation(({ compactResult }) => compactResult)}
    messageDeliverables={useMessageDeliverables()}
  />
);
