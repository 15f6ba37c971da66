/*
 * Renders a part that throws beside one that does not, and checks that the damage stays local and
 * that new data brings the part back.
 */
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { PartErrorBoundary } from './PartErrorBoundary';

const Part = ({ text }: { text: string }) => {
  if (text === 'broken') throw new Error('No such part');
  return text;
};

test('a broken part says so in its own place, and tries again with another text', () => {
  // React also reports caught errors on the console, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const parts = (text: string) => (
    <>
      <p>before</p>
      <PartErrorBoundary resetOn={text}>
        <Part text={text} />
      </PartErrorBoundary>
    </>
  );
  const { container, rerender } = render(parts('broken'));
  expect(screen.getByRole('alert').textContent).toContain('No such part');
  expect(container.textContent).toContain('before');
  rerender(parts('whole'));
  expect(container.textContent).toBe('beforewhole');
});
