import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { ageOf } from '../../shared/stopwatch';
import { appFolders } from '../app-folders';
import type { McpServerConfig } from './types';

/** Timeout for the first answer of a server that has to be installed, perhaps over a slow line. */
export const INSTALL_TIMEOUT_MS = 10 * 60_000;
/** How long an installation may go on when its server is no longer wanted. */
export const FINISH_TIMEOUT_MS = 2 * 60_000;
/** How often to look whether another installation of the same package has ended. */
export const POLL_INTERVAL_MS = 200;

/** A command line that installs a package before it starts it, e.g. "npx -y SERVER"; the group is the package. */
const PACKAGE_RUNNER =
  /(?:^|[\\/\s])(?:npx|uvx|bunx|pnpx|(?:pnpm|yarn) dlx|npm exec)(?:\.\w+)?\s+(?:-\S+\s+)*(\S+)/;

export const packageOf = ({ transport, command, args }: McpServerConfig): string | undefined =>
  transport === 'stdio' ? PACKAGE_RUNNER.exec([command, ...args].join(' '))?.[1] : undefined;

/**
 * A server that a package runner installs, until it answers. It must not be cut off, and no other one may install the
 * same package at the same time: both can break the package runner's own folder, so that the server never starts again.
 * That is why a lock file holds the process id. Another run of this program finds it there too.
 */
export class Installation {
  readonly #lock: string;
  isRunning = false;

  constructor(packageName: string) {
    const name = createHash('sha256').update(packageName).digest('hex').slice(0, 16);
    this.#lock = join(appFolders().cache, 'installing', name);
  }

  /** Whether the package is being installed by another process. Otherwise `begin` may follow, without an `await`. */
  isBlocked(): boolean {
    try {
      const isRecent = ageOf(statSync(this.#lock).mtimeMs) < INSTALL_TIMEOUT_MS + FINISH_TIMEOUT_MS;
      // After a crash, the process id in an old lock may belong to another program.
      return isRecent && process.kill(Number.parseInt(readFileSync(this.#lock, 'utf8'), 10), 0);
    } catch {
      return false; // there is no lock, or its process has ended
    }
  }

  begin(processId: number): void {
    this.isRunning = true;
    try {
      mkdirSync(dirname(this.#lock), { recursive: true });
      writeFileSync(this.#lock, String(processId));
    } catch {
      // On a full disk, a server that is installed can still start.
    }
  }

  end(): void {
    if (this.isRunning) rmSync(this.#lock, { force: true });
    this.isRunning = false;
  }
}
