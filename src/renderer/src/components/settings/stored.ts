import type { EditOutcome } from '../../../../shared/types/outcome';

/** Waits for a write whose failure may also come as an answer; that one rejects, too. */
export async function stored(answer: Promise<EditOutcome>): Promise<void> {
  const { success, message } = await answer;
  if (!success) throw new Error(message);
}
