import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { type Backup, type LookForLosses, snapshotNotes } from './note-snapshot';

/** Makes the snapshot before a command; throws the sentence that people and models read when that fails. */
export const takeSnapshot = (asked: string): Promise<LookForLosses | undefined> =>
  snapshotNotes(asked).catch((error) => {
    throw errorOf(FAILURES.notesNotKept, { reason: messageOf(error) }, { cause: error });
  });

/** Looks for losses, and returns what the agent has to know of them. Never rejects. */
export async function noticeOf(looking: Promise<readonly Backup[]>): Promise<string> {
  const backups = await looking.catch(messageOf);
  if (typeof backups === 'string') {
    return `[The former texts of files that were changed are not backed up yet, which will be tried again: ${backups}]`;
  }
  const former = placesOf(backups.filter(({ isOfCommand }) => !isOfCommand));
  const ofCommand = placesOf(backups.filter(({ isOfCommand }) => isOfCommand));
  return [
    former && `[The former texts of files that were changed or deleted lie in ${former}]`,
    ofCommand &&
      `[Files in .marigrove that were not named are as they were before. What was written there lies in ${ofCommand}]`,
  ]
    .filter(Boolean)
    .join('\n');
}

const placesOf = (backups: readonly Backup[]): string =>
  backups.map(({ path, bytes }) => `"${path}"${sizeText(bytes)}`).join(', ');

/** Who deletes photos to make room has to know that they still take it. */
const sizeText = (bytes: number): string =>
  bytes < 1_000_000 ? '' : ` (still takes ${Math.round(bytes / 1_000_000)} MB)`;

/** Guards the files while a tool of another program works, as for a command. `asked` is what the tool was asked for. */
export async function keepFilesDuring<Result>(
  asked: string,
  work: () => Promise<Result>,
): Promise<{ result: Result; notice: string }> {
  const lookForLosses = await takeSnapshot(asked);
  try {
    const result = await work();
    return { result, notice: lookForLosses ? await noticeOf(lookForLosses('ended')) : '' };
  } catch (error) {
    // For example because the call took too long: its server may still be at work.
    await lookForLosses?.('unseen').catch(() => {}); // it is in the log
    throw error;
  }
}
