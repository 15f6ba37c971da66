import type { MarigroveSessionManager } from '../../sessions/session-manager';

/** Stores the text of a request also when it failed before the agent could begin. */
export async function keepQuestion(
  session: MarigroveSessionManager | undefined,
  text: string,
  work: () => Promise<void>,
): Promise<void> {
  const known = session?.getMessageCount();
  try {
    await work();
  } catch (error) {
    if (text && session?.getMessageCount() === known) session?.appendUserMessage(text);
    throw error;
  }
}
