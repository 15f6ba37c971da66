import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import type { Backup } from './back-up-lost';
import { beginWork, type LookForLosses } from './guard';
import type { Named } from './rules';
import type { Losses } from './snapshot-worker';

/** The pipes of a command close one after another. */
const CLOSE_MS = 50;

/** Of many files only so many are named. */
const MAX_NAMES = 5;

interface Running {
  /** Resolves when the command has ended. */
  ended: Promise<unknown>;
  /** Resolves when the processes that it left running have ended, too. */
  gone: Promise<void>;
}

/** Runs a command under guard. Its notice tells what the agent has to know of the files that it has taken. */
export async function guardCommand<Command extends Running>(
  asked: string,
  named: Named,
  start: () => Command,
): Promise<Command & { notice?: Promise<string> }> {
  const lookForLosses = await begin(asked, named);
  if (!lookForLosses) return start();
  let running: Command;
  try {
    running = start();
  } catch (error) {
    await lookForLosses('ended').catch(() => {}); // it is in the log
    throw error;
  }
  const look = async () => {
    const isGone = await endsWithin(CLOSE_MS, running.gone);
    if (!isGone) void running.gone.then(() => lookForLosses('ended')).catch(() => {});
    return noticeOf(lookForLosses(isGone ? 'ended' : 'running'));
  };
  return { ...running, notice: running.ended.then(look) };
}

/** The same while a tool of another program works. `asked` is what the tool was asked for. */
export async function guardCall<Result>(
  asked: string,
  work: () => Promise<Result>,
): Promise<{ result: Result; notice: string }> {
  const lookForLosses = await begin(asked);
  try {
    const result = await work();
    return { result, notice: lookForLosses ? await noticeOf(lookForLosses('ended')) : '' };
  } catch (error) {
    // For example because the call took too long: its server may still be at work.
    await lookForLosses?.('unseen').catch(() => {}); // it is in the log
    throw error;
  }
}

const begin = (...work: Parameters<typeof beginWork>): Promise<LookForLosses | undefined> =>
  beginWork(...work).catch((error) => {
    throw errorOf(FAILURES.notesNotKept, { reason: messageOf(error) }, { cause: error });
  });

async function noticeOf(looking: Promise<Losses>): Promise<string> {
  const losses = await looking.catch(messageOf);
  if (typeof losses === 'string') {
    return `[The former texts of files that were changed are not backed up yet, which will be tried again: ${losses}]`;
  }
  const { backups, putBack, lost } = losses;
  const sentences = [
    backups.length > 0 &&
      `The former texts of files that were changed or deleted lie in ${backups.map(placeOf).join(', ')}`,
    putBack.length > 0 &&
      `Put back as they were, because a command may delete or damage files in .marigrove only by their path, as in "rm PATH", and may not change backups: ${namesOf(putBack)}`,
    lost.length > 0 &&
      `Too large to be backed up: ${namesOf(lost)}. What was in them is lost, unless it was moved or copied elsewhere`,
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
