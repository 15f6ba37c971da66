import type { Socket } from 'node:net';
import { relative } from 'node:path';

import { endsWithin } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { noticeOf, takeSnapshot } from '../snapshot/keep-files';
import type { LookForLosses } from '../snapshot/note-snapshot';
import { getVaultPath } from '../vault/current-vault';
import { getShellName } from './bash-shell';
import type { RunningCommand } from './running-command';
import { splitCommands, WITHOUT_EFFECT } from './shell-syntax';
import { stepAside, takesBackOwnStash } from './step-aside';

const logger = log.scope('bash');

/** Most stashes are taken back at once. After this time the program's own files that they hold come back before. */
const MAX_STASH_MS = 5000;
/** Git pulls only into a folder without changes. */
const MAX_PULL_MS = 60_000;

/** The pipes of a command close one after another. */
const CLOSE_MS = 50;

const READS_ONLY =
  /^(?:cat|cd|date|df|du|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)|^sort(?:\s+-[bdfghinruV]+)*\s*$/;
/** Redirections, substitutions and functions, wherever they stand. */
const MAY_DO_MORE = /[<>`(]|\$\{/;

/** Whether a command is known to write nothing. If in doubt, it is not. */
export function onlyReads(command: string): boolean {
  const rest = command.replace(WITHOUT_EFFECT, '');
  return !MAY_DO_MORE.test(rest) && splitCommands(rest).every((part) => READS_ONLY.test(part));
}

/**
 * Runs a command so that nothing goes for good with it: what no file holds any more afterwards is backed up, and the command's
 * notice tells where. It looks at the files and not at the command, because no list of dangerous ones would be complete.
 */
export async function keepNotes(
  start: () => RunningCommand,
  command: string,
  folder: string,
): Promise<RunningCommand> {
  const place = relative(getVaultPath(), folder);
  const lookForLosses = await takeSnapshot(`${place} ${command}`);
  if (!lookForLosses) return start();
  let running: RunningCommand;
  try {
    // Where that fails the command runs all the same: git says why it takes nothing back, and the files come back.
    if (!takesBackOwnStash(command)) await letStepAside(command);
    running = start();
    const mayComeBack = !takesBackOwnStash(command) || followStash(running, command, lookForLosses);
    const limitMs = /\b(?:pull|rebase)\b/.test(command) ? MAX_PULL_MS : MAX_STASH_MS;
    if (mayComeBack) setTimeout(lookForLosses.endStash, limitMs).unref();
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

const letStepAside = (command: string): Promise<void> =>
  stepAside(command).catch((error) => logger.warn('Files could not step aside for a stash:', error));

/**
 * The shell tells when the command is about to take back its stash, waits for a line, and tells when it has done so. False where
 * it cannot.
 */
function followStash(running: RunningCommand, command: string, { whileTakingBack }: LookForLosses): boolean {
  const pipe = running.child.stdio[4] as Socket | null | undefined;
  if (!pipe || getShellName() !== 'bash') return false;
  let tellEnd: (() => void) | undefined;
  pipe.on('data', () => {
    if (tellEnd) return tellEnd();
    const isTakenBack = new Promise<void>((resolve) => (tellEnd = resolve));
    void whileTakingBack(async () => {
      await letStepAside(command);
      pipe.write('\n');
      await Promise.race([isTakenBack, running.ended]);
      tellEnd = undefined;
    });
  });
  return true;
}
