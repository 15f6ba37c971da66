import { ChatPanel, type ChatPanelProps } from '../components/chat/panel/ChatPanel';

export type ChatViewProps = ChatPanelProps;

export const ChatView = (props: ChatViewProps) => (
  <div className="h-full">
    <ChatPanel {...props} />
  </div>
);
