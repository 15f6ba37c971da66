import { errorOf, FAILURES } from '../../shared/failures';
import { pathInVault } from '../vault/current-vault';
import { noticeGone } from '../vault/files/seen-files';
import { findMovedNote } from '../vault/notes/find-moved-note';
import { getIndexer } from '../vault/open-index';

/** What an agent gets to know that asks for a note which is not there. */
export async function missingNote(path: string, file: string): Promise<Error> {
  noticeGone(file);
  const place = await findMovedNote(file);
  if (place !== undefined) return errorOf(FAILURES.noteIsElsewhere, { path, place: pathInVault(place) });
  const linked = getIndexer()?.resolveNotePath(pathInVault(file)); // not by its name alone: each folder may have a "Log"
  return linked ? errorOf(FAILURES.noteHasName, { path, place: linked }) : errorOf(FAILURES.noNote, { path });
}

/**
 * Throws once when the agent would write a file that it knows, and that somebody has deleted or moved: it would make it anew
 * from the text that it remembers.
 */
export async function requireThere(file: string): Promise<void> {
  if (!noticeGone(file)) return;
  const place = await findMovedNote(file);
  if (place === undefined) throw errorOf(FAILURES.goneSinceSeen);
  throw errorOf(FAILURES.movedSinceSeen, { path: pathInVault(place) });
}
