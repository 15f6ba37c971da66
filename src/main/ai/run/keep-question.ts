import type { MarigroveSessionManager } from '../../sessions/session-manager';
import type { SentFiles } from '../../sessions/session-records';

/** Stores the text of a request even if the request fails before the agent has started. */
export async function keepQuestion(
  session: MarigroveSessionManager | undefined,
  text: string,
  work: () => Promise<void>,
  sent?: SentFiles,
): Promise<void> {
  const known = session?.getMessageCount();
  try {
    await work();
  } catch (error) {
    if (text && session?.getMessageCount() === known) session?.appendUserMessage(text, sent);
    throw error;
  }
}
