import { isPlaceholderTitle } from '../../shared/placeholder-titles';
import { isPicture } from '../../shared/sent-file-parts';
import type { Conversation } from '../../shared/types/conversations';
import type { ChatMessage, MessagePart } from '../../shared/types/messages';
import { messageOf } from '../../shared/values';
import { requireVaultPath } from '../vault/current-vault';
import { activeChatRuns } from './active-chat-runs';
import { openConversation } from './open-sessions';
import type { MarigroveSessionManager } from './session-manager';
import type { SentFiles } from './session-records';

/**
 * Stores what the session file does not contain yet. A run stores its own turns, so this is usually only a title and
 * the chosen model.
 */
export async function saveConversation({
  id,
  title,
  messages,
  lastModelId,
  chosenModelId,
}: Pick<Conversation, 'id' | 'title' | 'messages' | 'lastModelId' | 'chosenModelId'>): Promise<{
  success: boolean;
  error?: string;
}> {
  try {
    const vaultPath = requireVaultPath();
    const session = await openConversation(id, vaultPath);
    // During a run, the window also sends the incomplete answer, which the run will store itself.
    if (!activeChatRuns.isActive(session.getSessionId())) appendMissing(session, messages);
    const name = session.getSessionName();
    const isUnnamed = !name || isPlaceholderTitle(name);
    if (isUnnamed && title && title !== name && !isPlaceholderTitle(title)) session.setSessionName(title);
    if (lastModelId) session.appendSessionMeta({ lastModelId, chosenModelId });
    return { success: true };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

/**
 * Appends the messages that are missing in the file. They are matched by position, so those that are never stored must
 * not count.
 */
function appendMissing(session: MarigroveSessionManager, messages: ChatMessage[]): void {
  const storable = messages
    .map((message) => ({ ...message, parts: message.parts.filter((part) => part.type !== 'error') }))
    .filter((message) => message.parts.length > 0);
  for (const { role, parts } of storable.slice(session.getMessageCount())) {
    if (role === 'user') session.appendUserMessage(textOf(parts), { ...sentFilesOf(parts) });
    if (role === 'assistant') session.appendAssistantMessage(parts.map(toBlock));
  }
}

const textOf = (parts: MessagePart[]): string =>
  parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');

function sentFilesOf(parts: MessagePart[]): SentFiles {
  const sent = parts.flatMap((part) =>
    part.type === 'image' ? [{ path: part.path, mimeType: part.mimeType }] : [],
  );
  return { images: sent.filter(isPicture), files: sent.flatMap((one) => (isPicture(one) ? [] : one.path)) };
}

function toBlock(part: MessagePart): object {
  switch (part.type) {
    case 'text':
      return { type: 'text', text: part.text };
    case 'reasoning':
      return { type: 'thinking', text: part.text };
    case 'tool_call':
      return { type: 'tool_use', name: part.name, input: part.args, id: part.callId };
    default:
      return { type: 'text', text: JSON.stringify(part) };
  }
}
