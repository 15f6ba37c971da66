import type { KeyInput, Page } from 'puppeteer-core';

/** Presses keys one after the other; "Control+z" is a key with a modifier. */
export async function pressKeys({ keyboard }: Page, keys: string[]): Promise<void> {
  for (const key of keys) {
    const [last, ...held] = key.split('+').reverse() as KeyInput[];
    for (const modifier of held) await keyboard.down(modifier);
    if (last) await keyboard.press(last);
    for (const modifier of held) await keyboard.up(modifier);
  }
}
