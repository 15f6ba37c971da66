/*
 * Checks how a stored threshold is shown, and which typed values the custom entry saves. `open`
 * renders the component with a given stored value, and the helpers read the pressed button and the
 * number field, which is absent while the custom entry is closed.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { CompactThreshold } from './CompactThreshold';

const setCompactThreshold = vi.fn(async () => true);
const chosen = () => screen.queryByRole('button', { pressed: true })?.textContent;
const field = () => screen.queryByRole<HTMLInputElement>('spinbutton');
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

async function open(stored: number) {
  setCompactThreshold.mockClear();
  vi.stubGlobal('api', { getCompactThreshold: async () => stored, setCompactThreshold });
  await act(async () => void render(<CompactThreshold />));
}

// A preset presses its own button, another positive value opens the custom entry with its number,
// and 0 does neither.
test.each([
  [200_000, '200k', undefined],
  [150_000, 'Custom', '150000'],
  [0, undefined, undefined],
])('a stored threshold of %i', async (stored, button, typed) => {
  await open(stored);
  expect([chosen(), field()?.value]).toEqual([button, typed]);
});

test.each([
  ['200000', 200_000],
  ['12.7', 12],
  ['1e5', 100_000],
  ['0', undefined],
  ['-5', undefined],
])('the custom entry saves %s as %j and stays open', async (typed, saved) => {
  await open(100_000);
  press('Custom');
  // 100000 is a preset, so the custom entry opens empty instead of repeating it.
  expect(field()?.value).toBe('');
  fireEvent.change(field()!, { target: { value: typed } });
  fireEvent.keyDown(field()!, { key: 'Enter' });
  // An entry without a usable count must not reach the bridge at all.
  expect(setCompactThreshold.mock.calls).toEqual(saved ? [[saved]] : []);
  expect(chosen()).toBe('Custom');
  press('50k');
  expect(setCompactThreshold).toHaveBeenLastCalledWith(50_000);
  expect([chosen(), field()]).toEqual(['50k', null]);
});
