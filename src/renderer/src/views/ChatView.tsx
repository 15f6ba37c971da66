/*
 * Gives the chat panel the full height and passes its props on unchanged.
 */
import { ChatPanel, type ChatPanelProps } from '../components/chat/panel/ChatPanel';

type ChatViewProps = ChatPanelProps;

export const ChatView = (props: ChatViewProps) => (
  <div className="h-full">
    <ChatPanel {...props} />
  </div>
);
