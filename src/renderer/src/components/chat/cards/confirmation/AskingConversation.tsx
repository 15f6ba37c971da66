import { sayTitle } from '../../../../../../shared/placeholder-titles';
import { useConversationList } from '../../../../hooks/chat/useConversationList';
import { useLanguage } from '../../../../lib/language';

const TEXT = {
  en: (title: string) => `In the conversation “${title}”`,
  zh: (title: string) => `来自对话「${title}」`,
};

interface AskingConversationProps {
  conversationId?: string;
}

/** Names the conversation whose agent asks: its card is shown in every conversation. */
export function AskingConversation({ conversationId }: AskingConversationProps) {
  const language = useLanguage();
  const title = useConversationList(
    ({ conversations }) => conversations.find(({ id }) => id === conversationId)?.title,
  );
  if (!title) return null;
  return (
    <p className="mt-0.5 truncate text-xs text-muted-foreground">
      {TEXT[language](sayTitle(title, language))}
    </p>
  );
}
