/*
 * Renders the toolbar's selectors and the token ring one by one, with playBridge standing in for
 * the answers about skills and tools. The tests work through roles, labels and visible text, so
 * they also hold the accessible names in place. They cover what the ring shows, that disabled
 * entries cannot be chosen, and that a list closes after a choice or Escape.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../../../tests/support/window/played-bridge';
import { useTokenStore } from '../../../../hooks/chat/useTokenStore';
import { ModelSelector } from './ModelSelector';
import { SkillSelector } from './SkillSelector';
import { TokenRingIndicator } from './TokenRingIndicator';
import { ToolSelector } from './ToolSelector';

// Columns: tokens used, limit in the store, shown percentage, shown figure, colour and, in the
// last row, the model's own window. That window wins over the stored limit: 24,000 of 32,000 is
// 75%, where 100,000 would give 24%. The percentage stops at 100 while the figure stays at 250.0K,
// and a limit of 0 gives 0% instead of a division by zero.
test.each([
  [70_000, 100_000, '70%', '70.0K', 'text-warning'],
  [84_999, 100_000, '85%', '85.0K', 'text-destructive'],
  [250_000, 100_000, '100%', '250.0K', 'text-destructive'],
  [999, 100_000, '1%', '999', 'text-primary'],
  [5000, 0, '0%', '5.0K', 'text-primary'],
  [24_000, 100_000, '75%', '24.0K', 'text-warning', 32_000],
])('a context of %i in %i is %s full', (used, total, percent, figure, colour, contextWindow?: number) => {
  render(<TokenRingIndicator contextWindow={contextWindow} />);
  // The store is filled after the first render, so the ring must also follow a change; act lets
  // React finish the update before the click.
  act(() => useTokenStore.getState().setTokenUsage(used, total));
  fireEvent.click(screen.getByRole('button', { name: `Context: ${percent}` }));
  expect(screen.getByText(figure).className).toContain(colour);
});

test('a skill that is switched off is shown and cannot be chosen', async () => {
  const skill = { description: '', source: 'vault' as const };
  const skills = ['off', 'on'].map((name) => ({ ...skill, id: name, name, enabled: name === 'on' }));
  playBridge({ skillList: async () => skills });
  const choose = vi.fn();
  render(<SkillSelector onSelect={choose} />);

  fireEvent.click(await screen.findByRole('button', { name: 'Skills' }));
  // The bridge names "off" first, but the enabled group stands above the disabled one.
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(['on', 'off']);
  fireEvent.click(screen.getByRole('option', { name: 'off' }));
  expect(choose).not.toHaveBeenCalled();
  // "O" matches both names in spite of its case. Enter still takes "on", because disabled entries
  // have no place among the highlighted ones.
  fireEvent.change(screen.getByPlaceholderText('Search skills...'), { target: { value: 'O' } });
  fireEvent.keyDown(screen.getByPlaceholderText('Search skills...'), { key: 'Enter' });
  expect(choose).toHaveBeenCalledWith(skills[1]);
  expect(screen.queryByRole('option')).toBeNull();
});

test('a tool that is switched off in the settings is shown and cannot be picked', async () => {
  const tool = { description: '', category: 'file' as const, isAvailable: true };
  playBridge({
    getToolCatalog: async () => ['off', 'on'].map((name) => ({ ...tool, name, label: name })),
    // The names of the tools that are switched off; the catalog itself calls both available.
    getConfig: async () => ['off'],
  });
  const choose = vi.fn();
  render(<ToolSelector onSelect={choose} />);
  fireEvent.click(await screen.findByRole('button', { name: 'Tools' }));
  fireEvent.click(await screen.findByRole('option', { name: 'off' }));
  expect(choose).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('option', { name: 'on' }));
  expect(choose).toHaveBeenCalledWith('on', 'on');
});

test('the list of models can be left with the keyboard, without a choice', () => {
  const onSelect = vi.fn();
  const models = [
    { id: 'a', providerId: 'p', modelId: 'a', name: 'Tea', role: 'primary' as const, isDefault: true },
  ];
  const ids = { selectedModelId: 'a', defaultModelId: 'a' };
  render(<ModelSelector {...{ models, ...ids, onSelect }} providers={[]} onOpenSettings={() => {}} />);
  fireEvent.click(screen.getByRole('button', { name: 'Tea' }));
  expect(screen.getByText('Manage models...')).toBeTruthy();
  // The key goes to the element that has the focus after opening, as it would for a user.
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  expect(screen.queryByText('Manage models...')).toBeNull();
  expect(onSelect).not.toHaveBeenCalled();
});
