import { closeSync, openSync, readFileSync, readSync, statSync } from 'node:fs';

import { tryTo } from '../../shared/values';

/** What is known of a file since the last look. */
export interface KnownFile {
  /** Identifies the content: a file that was moved or copied has the same one. */
  hash: string;
  /** The `fileState`, and after a colon the time of the last change of any kind. */
  state: string;
  mode: number;
  /** Otherwise it may have changed once more without another time, and is read again. */
  isSettled: boolean;
}

export const statOf = (path: string) => statSync(path, { throwIfNoEntry: false, bigint: true });

export const stateIn = ({ ino, size, mtimeNs, ctimeNs }: NonNullable<ReturnType<typeof statOf>>): string =>
  `${ino}:${size}:${mtimeNs}:${ctimeNs}`;

export function stateOf(path: string): string | undefined {
  const stats = tryTo(() => statOf(path));
  return stats && stateIn(stats);
}

export const fileStateIn = (state: string): string => state.slice(0, state.lastIndexOf(':'));
export const inodeOf = ({ state }: KnownFile): string | undefined => state.split(':')[0];
export const sizeOf = ({ state }: KnownFile): number => Number(state.split(':')[1]);
export const writtenAt = ({ state }: KnownFile): Date => new Date(Number(state.split(':')[2]) / 1e6);

/** Whether a file begins with all that another one held. `content` may be the path of a file that still holds it. */
export function beginsWith(path: string, content: Buffer | string): boolean {
  const text = typeof content === 'string' ? readFileSync(content) : content;
  const file = tryTo(() => openSync(path, 'r'));
  if (file === undefined) return false;
  try {
    const start = Buffer.alloc(text.length);
    return readSync(file, start, 0, text.length, 0) === text.length && start.equals(text);
  } finally {
    closeSync(file);
  }
}
