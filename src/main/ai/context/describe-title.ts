import { isPlaceholderTitle, titleFromText } from '../../../shared/placeholder-titles';
import { chooseTitleModel } from '../../model/choose-model';
import type { MarigroveSessionManager } from '../../sessions/session-manager';

/** A title that the description of `set_session_title` calls none, so that the model chooses one. */
const UNTITLED = 'New Conversation';

/**
 * The title of a conversation, as the model is told it. The beginning of the first question is only a fallback: the model
 * should replace it, unless the secondary model is choosing a title at this moment.
 */
export function describeTitle(session: MarigroveSessionManager): string | undefined {
  const title = session.getSessionName();
  if (title === undefined) return undefined;
  // The stored question lacks the line of a command.
  const isFromText = title === titleFromText(session.getFirstMessage() ?? '') || title.startsWith('/goal ');
  const isFallback = isFromText && !session.getLastSessionMeta()?.customTitle;
  if (!isFallback && !isPlaceholderTitle(title)) return title;
  return session.getMessageCount() <= 1 && chooseTitleModel() ? '(is being chosen, leave it)' : UNTITLED;
}
