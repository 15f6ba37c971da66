import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { snapshotNotes } from '../vault/snapshot/note-snapshot';
import type { RunningCommand } from './running-command';
import { splitCommands, WITHOUT_EFFECT } from './shell-syntax';

/** The pipes of a command close one after another. */
const CLOSE_MS = 50;

const READS_ONLY = /^(?:cat|cd|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)/;
/** Redirections, substitutions and functions, wherever they stand. */
const MAY_DO_MORE = /[<>`(]|\$\{/;

/** Whether a command is known to write nothing. If in doubt, it is not. */
export function onlyReads(command: string): boolean {
  const rest = command.replace(WITHOUT_EFFECT, '');
  return !MAY_DO_MORE.test(rest) && splitCommands(rest).every((part) => READS_ONLY.test(part));
}

/**
 * Runs a command so that no text goes with it: what no note holds any more afterwards is backed up, and the command's
 * notice tells where. It looks at the notes and not at the command, because no list of dangerous ones would be complete.
 */
export async function keepNotes(start: () => RunningCommand): Promise<RunningCommand> {
  const lookForLosses = await snapshotNotes().catch((error) => {
    throw errorOf(FAILURES.notesNotKept, { reason: messageOf(error) }, { cause: error });
  });
  if (!lookForLosses) return start();
  let running: RunningCommand;
  try {
    running = start();
  } catch (error) {
    lookForLosses(true).catch(() => {}); // it is in the log
    throw error;
  }
  const look = async () => {
    const isGone = await endsWithin(CLOSE_MS, running.gone);
    if (!isGone) void running.gone.then(() => lookForLosses(true)).catch(() => {});
    return noticeOf(await lookForLosses(isGone).catch(messageOf));
  };
  return { ...running, notice: running.ended.then(look) };
}

function noticeOf(backups: readonly string[] | string): string {
  if (typeof backups === 'string') {
    return `[The former texts of notes that were changed are not backed up yet, which will be tried again: ${backups}]`;
  }
  const places = backups.map((path) => `"${path}"`).join(', ');
  return places && `[The former texts of notes that were changed or deleted lie in ${places}]`;
}
