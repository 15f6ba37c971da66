/*
 * Checks which calls share a run, by numbering the runs in the order they begin.
 */
import { expect, test } from 'vitest';

import { shareRuns } from './task-queue';

test('calls share a run that begins after them, each key its own', async () => {
  const runs: string[] = [];
  const read = shareRuns(async (key) => {
    const number = runs.push(key);
    await new Promise((resolve) => setTimeout(resolve));
    if (key === 'bad') throw new Error('bad');
    return number;
  });
  const first = read('a');
  // The first run must have begun, or the later calls could join it. They share run 3, after `b`
  // has taken 2.
  await expect.poll(() => runs).toEqual(['a']);
  expect(await Promise.all([first, read('a'), read('a'), read('b')])).toEqual([1, 3, 3, 2]);
  await expect(read('bad')).rejects.toThrow('bad');
  expect(await read('a')).toBe(5);
});
