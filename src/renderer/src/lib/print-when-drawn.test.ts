/*
 * Presses Ctrl+P twice while a chart is still busy and expects a single print, after the chart is
 * done.
 */
import { expect, test, vi } from 'vitest';

import { printWhenDrawn } from './print-when-drawn';

test('a text is printed when the charts and pictures are there that the print has asked for', async () => {
  const chart = document.createElement('div');
  chart.setAttribute('aria-busy', 'true');
  const list = Object.assign(document.createElement('div'), { className: 'message-list' });
  document.body.append(list);
  // The chart appears only with this event, so the code must send it before it looks for
  // unfinished elements.
  window.addEventListener('beforeprint', () => list.append(chart), { once: true });
  window.print = vi.fn();
  printWhenDrawn();
  const press = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'p', ctrlKey: true }));
  press();
  press();
  // Spans several looks, 100 ms apart, that find the chart busy.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(window.print).not.toHaveBeenCalled();
  chart.removeAttribute('aria-busy');
  await vi.waitFor(() => expect(window.print).toHaveBeenCalledOnce());
});
