import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

import { tryTo } from '../../shared/values';
import { fileState } from './file-identity';

/** The state in which the program has left each file that it wrote, renamed or deleted; undefined when none is there. */
const statesLeft = new Map<string, string | undefined>();

/** To be called right after a change, before anybody else can have made the next one. `writeFileAtomic` does it by itself. */
export function rememberOwnChange(path: string): void {
  const place = placeOf(path);
  statesLeft.set(place, fileState(place));
}

/** Whether this program was the last to change the file, since it was started. Another program may have read it meanwhile. */
export function isOwnChange(path: string): boolean {
  const place = placeOf(path);
  return statesLeft.has(place) && statesLeft.get(place) === fileState(place);
}

/** One name for a file, whichever links lead to it, also after it was deleted. */
const placeOf = (path: string): string =>
  tryTo(() => realpathSync(path)) ??
  join(tryTo(() => realpathSync(dirname(path))) ?? resolve(dirname(path)), basename(path));
