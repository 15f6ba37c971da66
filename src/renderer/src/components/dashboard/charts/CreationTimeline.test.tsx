import { render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { ChartCard } from './ChartCard';
import { CreationTimeline } from './CreationTimeline';

vi.mock('./ChartCard', () => ({ ChartCard: vi.fn(() => null) }));

interface Labels {
  customValues: number[];
  formatter: (time: number) => string;
}

afterEach(() => vi.unstubAllEnvs());

test.each([
  ['2026-04-20T12:00', ['Jan 19', 'Mar 16', 'Mar 23', 'Mar 30', 'Apr 20']], // the clocks go forward on March 29
  ['2026-11-09T00:30', ['Aug 10', 'Oct 5', 'Oct 12', 'Oct 19', 'Nov 9']], // and back on October 25
])('on %s the weeks begin on their own day', (now, days) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  render(<CreationTimeline data={[]} />);
  vi.useRealTimers();
  const { option } = vi.mocked(ChartCard).mock.lastCall?.[0] ?? {};
  const { customValues, formatter } = (option as { xAxis: { axisLabel: Labels } }).xAxis.axisLabel;
  expect([0, 8, 9, 10, 13].map((week) => formatter(customValues[week]!))).toEqual(days);
});
