import type { Language } from '../../../../../../shared/types/settings';
import { useConversationList } from '../../../../hooks/chat/useConversationList';
import { TEXT as SIDEBAR_TEXT, titleToShow } from '../../sidebar/sidebar-texts';

const TEXT = {
  en: (title: string) => `In the conversation “${title}”`,
  zh: (title: string) => `来自对话「${title}」`,
};

interface AskingConversationProps {
  conversationId?: string;
  language: Language;
}

/** Names the conversation whose agent asks: its card is shown in every conversation. */
export function AskingConversation({ conversationId, language }: AskingConversationProps) {
  const title = useConversationList(
    ({ conversations }) => conversations.find(({ id }) => id === conversationId)?.title,
  );
  if (!title) return null;
  return (
    <p className="mt-0.5 truncate text-xs text-muted-foreground">
      {TEXT[language](titleToShow(title, SIDEBAR_TEXT[language]))}
    </p>
  );
}
