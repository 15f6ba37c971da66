import { summarizeSessions } from '../sessions/conversation-list';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { digestOfFile } from '../vault/files/seen-files';

/**
 * Lets a run of a task write anew, without reading it, what only earlier runs have written: a weak model that is refused leaves
 * yesterday's news. The last run knows these files; one in which somebody else has written is none any more.
 */
export async function takeOverOwnNotes(session: MarigroveSessionManager, jobId: string): Promise<void> {
  const runs = (await summarizeSessions()).filter(
    ({ summary: { id, meta } }) => meta?.scheduledJobId === jobId && id !== session.getSessionId(),
  );
  const last = runs.toSorted((a, b) => a.summary.timestamp.localeCompare(b.summary.timestamp)).at(-1);
  const lastRun = last && (await MarigroveSessionManager.open(last.path, session.getVaultPath()));
  for (const [path, digest] of lastRun?.getFilesOfFirstRun() ?? []) {
    if (digest && (await digestOfFile(path)) === digest) session.setSeenDigest(path, digest, 'written');
  }
}
