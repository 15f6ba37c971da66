import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import type { Backup } from './back-up-lost';
import { beginWork } from './guard';
import { kindOf, type Rights } from './rules';
import type { Losses } from './snapshot-worker';

/** The pipes of a command close one after another. */
const CLOSE_MS = 50;

/** Of many files only so many are named. */
const MAX_NAMES = 5;

interface Running {
  /** Resolves when the command has ended. */
  ended: Promise<unknown>;
  /** Resolves when the processes that it left running have ended, too. */
  gone: Promise<unknown>;
}

/** Runs a command under guard. Its notice tells what the agent has to know of the files that it has taken. */
export async function guardWork<Work extends Running>(
  rights: Rights,
  start: () => Work,
): Promise<Work & { notice?: Promise<string> }> {
  const endWork = await beginWork(rights).catch((error) => {
    throw errorOf(FAILURES.notesNotKept, { reason: messageOf(error) }, { cause: error });
  });
  if (!endWork) return start();
  let running: Work;
  try {
    running = start();
  } catch (error) {
    await endWork().catch(() => {}); // it is in the log
    throw error;
  }
  const look = async () => {
    const isGone = await endsWithin(CLOSE_MS, running.gone);
    return noticeOf(endWork(isGone ? undefined : running.gone));
  };
  return { ...running, notice: running.ended.then(look) };
}

async function noticeOf(looking: Promise<Losses>): Promise<string> {
  const losses = await looking.catch(messageOf);
  if (typeof losses === 'string') {
    return `[The former texts of files that were changed are not backed up yet, which will be tried again: ${losses}]`;
  }
  const { backups, putBack, lost } = losses;
  const deleted = putBack.filter((path) => kindOf(path) === 'backup');
  const records = putBack.filter((path) => kindOf(path) !== 'backup');
  const sentences = [
    backups.length > 0 &&
      `The former texts of files that were changed or deleted lie in ${backups.map(placeOf).join(', ')}`,
    records.length > 0 &&
      `Put back as they were, because a command may delete or damage records of the program only by their path, as in "rm .marigrove/canvas/plan.md": ${namesOf(records)}`,
    deleted.length > 0 &&
      `Put back as they were, because only a command that does nothing else may delete backups, as in "rm -r .marigrove/backups/2026-01*": ${namesOf(deleted)}`,
    lost.length > 0 &&
      `Too large or too many to be backed up: ${namesOf(lost)}. What was deleted or written over in them is lost, unless it was moved or copied elsewhere`,
  ];
  return sentences.flatMap((sentence) => (sentence ? `[${sentence}]` : [])).join('\n');
}

const namesOf = (paths: readonly string[]): string => {
  const unique = [...new Set(paths)];
  const names = unique.slice(0, MAX_NAMES).map((path) => `"${path}"`);
  const more = unique.length - names.length;
  return names.join(', ') + (more > 0 ? ` and ${more} more` : '');
};

/** Who deletes photos to make room has to know that they still take it. */
const placeOf = ({ path, bytes }: Backup): string =>
  `"${path}"${bytes < 1_000_000 ? '' : ` (still takes ${Math.round(bytes / 1_000_000)} MB)`}`;
