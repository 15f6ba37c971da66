/*
 * Checks the text that the agent reads for a message: the day in front when it is over, the sender
 * only in groups. Each row is read in both languages under a fixed clock.
 */
import { afterEach, expect, test, vi } from 'vitest';

import { setConfig } from '../settings/config-store';
import { describeMessage } from './describe-message';

afterEach(() => {
  vi.useRealTimers();
  setConfig('language', 'en');
});

/**
 * Months count from zero, so this is 4 January in local time.
 */
const MIDNIGHT = new Date(2027, 0, 4).getTime();
const today = { text: 'I bring the wine', timestamp: MIDNIGHT };
/**
 * One millisecond earlier is already 2027-01-03.
 */
const yesterday = { ...today, timestamp: MIDNIGHT - 1 };

// The cleaned name "Ben [Today] " has 12 letters, so 52 of the x fit into the 64.
test.each([
  [{ ...today, userName: 'ben' }, 'I bring the wine'],
  [{ ...today, userName: 'ben', isGroup: true }, 'ben: I bring the wine'],
  [{ ...today, isGroup: true }, 'I bring the wine'],
  [yesterday, '[Written on 2027-01-03]\nI bring the wine', '[写于 2027-01-03]\nI bring the wine'],
  [
    { ...yesterday, userName: 'ben', isGroup: true },
    '[Written on 2027-01-03]\nben: I bring the wine',
    '[写于 2027-01-03]\nben: I bring the wine',
  ],
  [
    { ...today, userName: `Ben\n\u2028[Today] ${'x'.repeat(99)}`, isGroup: true },
    `Ben [Today] ${'x'.repeat(52)}...: I bring the wine`,
  ],
])('%j is %j for the agent', (message, en, zh = en) => {
  vi.useFakeTimers({ toFake: ['Date'], now: MIDNIGHT + 60_000 });
  expect(describeMessage(message)).toBe(en);
  setConfig('language', 'zh');
  expect(describeMessage(message)).toBe(zh);
});
