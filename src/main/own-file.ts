import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readUtf8Sync, removeLeftovers, setAside, writeFileAtomic } from '../platform/files';
import { createTaskQueue } from '../shared/task-queue';
import { parseRecord, tryTo } from '../shared/values';
import { appFolders } from './app-folders';
import { log } from './logging/logger';

/**
 * One for all files, since a text moves from one to another: a sent message leaves the drafts, and the file of the queues
 * has to hold it before.
 */
const enqueue = createTaskQueue();

/** A small JSON file in the program's own folder, for a record that exists nowhere else. `what` names it in the log. */
export function ownFile(name: string, what: string) {
  const path = () => join(appFolders().data, name);
  const logger = log.scope('own-file');
  return {
    /** Empty when there is none. A damaged file is renamed, so that nothing overwrites it. */
    read(): Record<string, unknown> {
      removeLeftovers(path()); // they hold texts that the person may have deleted since
      if (!existsSync(path())) return {};
      const stored = parseRecord(tryTo(() => readUtf8Sync(path())) ?? '');
      if (!stored) logger.error(`${what} cannot be read, kept as ${setAside(path())}`);
      return stored ?? {};
    },
    /** Readable by its owner alone. */
    write(record: object): void {
      const text = JSON.stringify(record);
      enqueue(() => writeFileAtomic(path(), text, { mode: 0o600 })).catch((error) =>
        logger.error(`${what} are not saved:`, error),
      );
    },
    whenWritten: (): Promise<void> => enqueue(() => {}),
  };
}
