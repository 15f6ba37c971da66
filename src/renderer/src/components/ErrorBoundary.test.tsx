/*
 * Renders a child that throws and checks what the boundary does about it: the alert page, the
 * prefixed console line and the call of the global reportError.
 */
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { ErrorBoundary } from './ErrorBoundary';

test('a screen that fails to draw is replaced by a page with the error', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const report = vi.fn();
  // The stub must stand before the render, because the boundary calls reportError as part of it.
  vi.stubGlobal('reportError', report);
  const Broken = () => {
    throw new Error('The chart has no axis');
  };
  render(
    <ErrorBoundary>
      <Broken />
    </ErrorBoundary>,
  );
  expect(screen.getByRole('alert').textContent).toBe(
    'This screen could not be shownThe error is in the log (main.log). A restart usually helps.The chart has no axis',
  );
  expect(logged.mock.calls.some(([line]) => String(line).startsWith('[error-boundary]'))).toBe(true);
  expect(report).toHaveBeenCalledWith(new Error('The chart has no axis'));
  logged.mockRestore();
  vi.unstubAllGlobals();
});
