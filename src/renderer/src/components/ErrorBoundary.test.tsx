import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { ErrorBoundary } from './ErrorBoundary';

test('a screen that fails to draw is replaced by a page with the error', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const Broken = () => {
    throw new Error('The chart has no axis');
  };
  render(
    <ErrorBoundary>
      <Broken />
    </ErrorBoundary>,
  );
  expect(screen.getByRole('alert').textContent).toBe(
    '页面渲染出错错误已记录。重启应用通常可恢复；如反复出现请反馈日志。The chart has no axis',
  );
  expect(logged.mock.calls.some(([line]) => String(line).startsWith('[error-boundary]'))).toBe(true);
  logged.mockRestore();
});
