/*
 * Checks the option that the timeline hands to its chart card, without painting anything. The card
 * is mocked to render null, so the option is read from the arguments of its last call. One test
 * covers week starts across clock changes, the other the language of the painted texts.
 */
import { act, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { setPageLanguage } from '../../../lib/language';
import { ChartCard } from './ChartCard';
import { CreationTimeline } from './CreationTimeline';

vi.mock('./ChartCard', () => ({ ChartCard: vi.fn(() => null) }));

interface Labels {
  customValues: number[];
  formatter: (time: number) => string;
}

/** The option of the chart as it is drawn now. */
const drawn = () =>
  vi.mocked(ChartCard).mock.lastCall?.[0].option as { xAxis: { axisLabel: Labels }; yAxis: { name: string } };

// Runs after a failed test too, so the Berlin time zone cannot leak into the next one.
afterEach(() => vi.unstubAllEnvs());

test.each([
  ['2026-04-20T12:00', ['Jan 19', 'Mar 16', 'Mar 23', 'Mar 30', 'Apr 20']], // the clocks go forward on March 29
  ['2026-11-09T00:30', ['Aug 10', 'Oct 5', 'Oct 12', 'Oct 19', 'Nov 9']], // and back on October 25
])('on %s the weeks begin on their own day', (now, days) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  render(<CreationTimeline data={[]} />);
  vi.useRealTimers();
  const { customValues, formatter } = drawn().xAxis.axisLabel;
  // Week 13 is the current one, and weeks 8 to 10 lie around the clock change. Week 10 is 21 days
  // before April 20, hence March 30.
  expect([0, 8, 9, 10, 13].map((week) => formatter(customValues[week]!))).toEqual(days);
});

test('what is painted changes with the language of the window', () => {
  render(<CreationTimeline data={[]} />);
  // Noon in UTC is April 20 in nearly every time zone, so no zone has to be set here.
  const seen = () => [drawn().yAxis.name, drawn().xAxis.axisLabel.formatter(Date.UTC(2026, 3, 20, 12))];
  expect(seen()).toEqual(['Words', 'Apr 20']);
  act(() => setPageLanguage('zh'));
  expect(seen()).toEqual(['字数', '4月20日']);
  act(() => setPageLanguage('en'));
});
