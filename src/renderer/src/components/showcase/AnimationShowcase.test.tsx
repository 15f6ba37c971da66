/*
 * Mounts the whole showcase and checks two promises about its motions: a replay starts afresh
 * instead of adding to the last one, and leaving the page leaves no motion behind on its elements.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';

import { AnimationShowcase } from './AnimationShowcase';

test('a replay takes the place of the last one, and nothing plays on after the page is left', async () => {
  const { container, unmount } = render(<AnimationShowcase />);
  for (let times = 0; times < 3; times++) {
    fireEvent.click(screen.getByRole('button', { name: 'Play E3 (a message slides in)' }));
  }
  expect(screen.getAllByText('You: Please write me a report on these figures!').length).toBe(1);

  const [dot] = container.querySelectorAll<HTMLElement>('[data-motion=dot]');
  // The four scenes share one button label, so the orbit is found by position: hero 0, colours 1,
  // orbit 2. Reordering the scenes breaks this index.
  const replayOrbit = screen.getAllByRole('button', { name: 'Play again' })[2]!;
  fireEvent.click(replayOrbit);
  await vi.waitFor(() => expect(dot?.style.translate).toMatch(/px/), { timeout: 5000 });
  fireEvent.click(replayOrbit);
  expect(dot?.style.translate).toBe('');

  // Collected before the unmount, which empties the container; the detached elements can still be
  // read afterwards.
  const colors = [...container.querySelectorAll<HTMLElement>('[data-motion=color]')];
  unmount();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.advanceTimersByTime(2000);
  expect([dot?.style.translate, ...colors.map(({ style }) => style.opacity)].join('')).toBe('');
});
