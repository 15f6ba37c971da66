import { relative } from 'node:path';

import { FAILURES, errorOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';
import { endsWithin } from '../../shared/wait-at-most';
import { type Backup, snapshotNotes } from '../snapshot/note-snapshot';
import { getVaultPath } from '../vault/current-vault';
import type { RunningCommand } from './running-command';
import { splitCommands, WITHOUT_EFFECT } from './shell-syntax';
import { stepAside } from './step-aside';

/** The pipes of a command close one after another. */
const CLOSE_MS = 50;

const READS_ONLY = /^(?:cat|cd|date|df|du|echo|grep|head|ls|pwd|stat|tail|wc)(?=\s|$)/;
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
    await stepAside(command);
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

/** The same for a tool of another program, such as a local MCP server. Returns its result and the notice. */
export async function keepNotesDuring<Result>(
  asked: string,
  work: () => Promise<Result>,
): Promise<{ result: Result; notice: string }> {
  const lookForLosses = await takeSnapshot(asked);
  try {
    const result = await work();
    return { result, notice: noticeOf((await lookForLosses?.(true).catch(messageOf)) ?? []) };
  } catch (error) {
    await lookForLosses?.(true).catch(() => {}); // it is in the log
    throw error;
  }
}

const takeSnapshot = (command: string) =>
  snapshotNotes(command).catch((error) => {
    throw errorOf(FAILURES.notesNotKept, { reason: messageOf(error) }, { cause: error });
  });

function noticeOf(backups: readonly Backup[] | string): string {
  if (typeof backups === 'string') {
    return `[The former texts of files that were changed are not backed up yet, which will be tried again: ${backups}]`;
  }
  const places = backups.map(({ path, bytes }) => `"${path}"${sizeText(bytes)}`).join(', ');
  return places && `[The former texts of files that were changed or deleted lie in ${places}]`;
}

/** Who deletes photos to make room has to know that they still take it. */
const sizeText = (bytes: number): string =>
  bytes < 1_000_000 ? '' : `, where they still take ${Math.round(bytes / 1_000_000)} MB`;
