import type { ImageRef } from '../../../shared/types/messages';
import type { MarigroveSessionManager } from '../../sessions/session-manager';

/** Stores the text of a request even if the request fails before the agent has started. */
export async function keepQuestion(
  session: MarigroveSessionManager | undefined,
  text: string,
  work: () => Promise<void>,
  images?: readonly ImageRef[],
): Promise<void> {
  const known = session?.getMessageCount();
  try {
    await work();
  } catch (error) {
    if (text && session?.getMessageCount() === known) session?.appendUserMessage(text, images);
    throw error;
  }
}
