import { rmSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

const ATTEMPTS = 50;

/** Deletes a folder into which a browser that is just ending may still write for a moment. */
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
