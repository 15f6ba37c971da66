/*
 * Checks label and activity level for ages on both sides of each limit, against a fixed now.
 */
import { expect, test } from 'vitest';

import { formatAge, getActivityLevel } from './conversation-age';

/**
 * Noon local time on 14 March, as months count from 0. So 1.5 days back is the midnight that
 * begins yesterday, and one millisecond more falls on the day before.
 */
const NOW = new Date(2025, 2, 14, 12).getTime();
const [SECOND, MINUTE, HOUR, DAY] = [1000, 60_000, 3_600_000, 86_400_000];

test.each([
  [-HOUR, 'now', '刚刚', 'active'], // the clock was set back
  [59 * SECOND, 'now', '刚刚', 'active'],
  [MINUTE, '1m', '1分', 'active'],
  [HOUR - 1, '59m', '59分', 'active'],
  [HOUR, '1h', '1时', 'recent'],
  [DAY, 'yest', '昨天', 'cooling'],
  [1.5 * DAY, 'yest', '昨天', 'cooling'],
  [1.5 * DAY + 1, '2d', '2天', 'cooling'], // less than 48 hours, but the day before yesterday
  [6.5 * DAY, '6d', '6天', 'cooling'],
  [7 * DAY, '3/7', '3/7', 'cold'],
  [365 * DAY, '2024/3', '2024/3', 'cold'],
])('%i ms ago', (age, en, zh, level) => {
  const time = NOW - age;
  expect([formatAge(time, 'en', NOW), formatAge(time, 'zh', NOW)]).toEqual([en, zh]);
  expect(getActivityLevel(time, NOW)).toBe(level);
});
