/*
 * Checks that days are counted by calendar date, not in blocks of 24 hours.
 */
import { expect, test } from 'vitest';

import { relativeDay } from './relative-day';

const HOUR_MS = 3_600_000;
/**
 * Noon, so 12 hours back is midnight and still today, while 12.1 hours back is already yesterday.
 */
const now = new Date(2026, 2, 20, 12).getTime();

test.each([
  [12, 'Today', '今天'],
  [12.1, 'Yesterday', '昨天'],
  [36.1, '2d ago', '2 天前'],
  [156, '6d ago', '6 天前'],
  [156.1, '3/13/2026', '2026/3/13'],
])('%d hours ago is %j', (hours, en, zh) => {
  expect(relativeDay(now - hours * HOUR_MS, 'en', now)).toBe(en);
  expect(relativeDay(now - hours * HOUR_MS, 'zh', now)).toBe(zh);
});
