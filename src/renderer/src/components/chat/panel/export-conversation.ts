import { toast } from 'sonner';

import type { Conversation } from '../../../../../shared/types/conversations';
import type { ChatMessage, MessagePart } from '../../../../../shared/types/messages';
import { getLanguage } from '../../../lib/language';

const HEADING: Record<ChatMessage['role'], string> = {
  user: '## User',
  assistant: '## Assistant',
  system: '## System',
};

const TEXT = {
  en: 'Saved in your downloads folder',
  zh: '已保存到「下载」文件夹',
};

/** Downloads a conversation as a Markdown file, and says where it is. */
export async function exportConversation(id: string): Promise<void> {
  const conversation = await window.api.conversationGet(id);
  if (!conversation) return;
  const file = new Blob([toMarkdown(conversation)], { type: 'text/markdown' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${conversation.title.replace(/[/\\?%*:|"<>]/g, '-')}.md`;
  link.click();
  toast.success(TEXT[getLanguage()], { description: link.download });
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // the download reads it after the click
}

export const toMarkdown = ({ title, createdAt, messages }: Conversation): string =>
  [
    `# ${title}`,
    '',
    `> Created: ${new Date(createdAt).toLocaleString()}`,
    '',
    ...messages.flatMap(({ role, parts }) => [HEADING[role], ...parts.flatMap(toLine), '']),
  ].join('\n');

function toLine(part: MessagePart): string | [] {
  switch (part.type) {
    case 'text':
      return part.text;
    case 'reasoning':
      return `> ${part.text}`;
    case 'tool_call':
      return `\`[${part.name}]\` ${part.args}`;
    default:
      return [];
  }
}
