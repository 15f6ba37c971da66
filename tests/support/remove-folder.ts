import { rmSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

const ATTEMPTS = 50;

/** Deletes a folder, with retries, because a browser that is still exiting may write into it for a moment. */
export async function removeFolder(path: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      rmSync(path, { recursive: true, force: true });
      return;
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
      await wait(100);
    }
  }
}
