/*
 * Drives the edit dialog with a context window of 128 and checks that saving waits for one of the
 * two answers, each of which stores a different number.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playedModel } from '../../../../../../tests/support/window/played-settings';
import { ModelEditDialog } from './ModelEditDialog';

test.each([
  ['Save 128,000', 128_000],
  ['Keep 128', 128],
])('a context window of 128 is asked about, and saved by %j alone', async (answer, contextWindow) => {
  const onSave = vi.fn(async () => true);
  render(<ModelEditDialog open model={playedModel('m', 'p')} onSave={onSave} onClose={() => {}} />);
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  fireEvent.input(screen.getByRole('spinbutton'), { target: { value: '128' } });
  await press('Save');
  // A second press must not count as consent: while the number is doubted, Save only raises the
  // question again.
  await press('Save');
  expect(onSave).not.toHaveBeenCalled();
  await press(answer);
  expect(onSave).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ contextWindow }));
});
