/*
 * Builds one small line that tells where a confirmation comes from. The conversation is looked up
 * by its id in the list, the sub-agent by the tool call; when neither gives a name, nothing is
 * drawn.
 */
import { isPlaceholderTitle, sayTitle, titleFromText } from '../../../../../../shared/placeholder-titles';
import { useConversationList } from '../../../../hooks/chat/useConversationList';
import { useCallingSubagent } from '../../../../hooks/chat/useSubagentStream';
import { useLanguage } from '../../../../lib/language';

const TEXT = {
  en: {
    conversation: (title: string) => `In the conversation “${title}”`,
    subagent: (name: string) => `Sub-agent “${name}”`,
  },
  zh: {
    conversation: (title: string) => `来自对话「${title}」`,
    subagent: (name: string) => `子 Agent「${name}」`,
  },
};

interface AskingConversationProps {
  conversationId?: string;
  callId: string;
}

/** Names the conversation and the sub-agent that ask: the card is shown in every conversation. */
export function AskingConversation({ conversationId, callId }: AskingConversationProps) {
  const language = useLanguage();
  const conversation = useConversationList(({ conversations }) =>
    conversations.find(({ id }) => id === conversationId),
  );
  const { title = '', preview = '' } = conversation ?? {};
  // A placeholder title gives way to one made from the preview. If that is empty, or the title is
  // a real one, sayTitle words it; an unknown conversation arrives here with two empty strings.
  const name = (isPlaceholderTitle(title) && titleFromText(preview)) || sayTitle(title, language);
  const subagent = useCallingSubagent(callId);
  const text = TEXT[language];
  // The sub-agent comes first. A missing half is filtered out before joining, so no lone separator
  // appears.
  const asking = [subagent && text.subagent(subagent), name && text.conversation(name)];
  if (!name && !subagent) return null;
  return (
    <p className="mt-0.5 truncate text-xs text-muted-foreground">{asking.filter(Boolean).join(' · ')}</p>
  );
}
