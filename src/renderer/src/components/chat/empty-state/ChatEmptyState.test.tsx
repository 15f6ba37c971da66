/*
 * Renders the empty chat with the built-in scenarios and one extra, and checks what follows from
 * the status: buttons when it is "ready", the composer alone after an error.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { ChatStatus } from '../../../../../shared/types/chat';
import { setPageLanguage } from '../../../lib/language';
import { ChatEmptyState } from './ChatEmptyState';
import { SCENARIOS } from './scenarios';

/**
 * Its id has no entry in SCENARIO_ICONS, so its button takes the fallback icon.
 */
const own = { id: 'of-my-own', icon: '', label: { en: 'Mine', zh: '我的' }, prompt: 'Begin' };

function show(status: ChatStatus, language: 'en' | 'zh' = 'en') {
  // Set before the render, so that the first output already has the labels of this language.
  setPageLanguage(language);
  const onSelectScenario = vi.fn();
  render(
    <ChatEmptyState
      status={status}
      scenarios={[...SCENARIOS, own]}
      composerBlock={<textarea />}
      onSelectScenario={onSelectScenario}
    />,
  );
  return onSelectScenario;
}

test('A shortcut hands over its scenario, also one without an icon of its own', () => {
  const onSelectScenario = show('ready', 'zh');
  // The extra scenario comes after the built-in ones, so the last three buttons are
  // "deep-research", "brainstorm" and this one.
  expect(
    screen
      .getAllByRole('button')
      .map(({ textContent }) => textContent)
      .slice(-3),
  ).toEqual(['深度调研', '脑暴创新', '我的']);
  for (const detail of [1, 2]) fireEvent.click(screen.getByText('我的'), { detail }); // a double click
  expect(onSelectScenario).toHaveBeenCalledExactlyOnceWith(own);
});

test('After a failure there is only the composer', () => {
  show('error');
  expect([screen.queryAllByRole('button'), screen.getAllByRole('textbox').length]).toEqual([[], 1]);
});
