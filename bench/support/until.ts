import { setTimeout as sleep } from 'node:timers/promises';

const SILENT_MS = 5000;
const PATIENCE_MS = 5 * 60_000;
const PAGE_PATIENCE_MS = 20_000;

/** Waits until something is so, and says after some seconds what it waits for, which may have got another name. */
export async function until(what: string, isSo: () => Promise<boolean>): Promise<void> {
  const startedAt = performance.now();
  const tell = setTimeout(() => console.log(`  waiting until ${what}`), SILENT_MS);
  try {
    while (!(await isSo())) {
      if (performance.now() - startedAt > PATIENCE_MS) throw new Error(`Gave up waiting until ${what}`);
      await sleep(50);
    }
  } finally {
    clearTimeout(tell);
  }
}

/** An expression for the page: resolves after the first frame in which the condition is true. */
export const untilPainted = (what: string, condition: string): string => `new Promise((resolve, reject) => {
  const startedAt = performance.now();
  (function look() {
    if (${condition}) requestAnimationFrame(() => setTimeout(resolve));
    else if (performance.now() - startedAt < ${PAGE_PATIENCE_MS}) requestAnimationFrame(look);
    else reject(new Error(${JSON.stringify(`Gave up waiting until ${what}`)}));
  })();
})`;
