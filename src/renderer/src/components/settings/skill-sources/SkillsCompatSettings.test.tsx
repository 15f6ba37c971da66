/*
 * Checks that one click on a switch writes the whole skill choice back in a single call.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { SkillsCompatSettings } from './SkillsCompatSettings';

// Without a stored record the defaults fill in the rest; a stored one keeps its unknown key and
// gains no defaults.
test.each([
  [undefined, { claude: true, cursor: true, antigravity: false }],
  [{ another: true }, { another: true, cursor: true }],
])('with %j stored, switching Cursor on stores %j', async (stored, written) => {
  const setConfig = vi.fn(async () => {});
  vi.stubGlobal('api', { getConfig: async () => stored, setConfig });
  render(<SkillsCompatSettings />);
  fireEvent.click(await screen.findByRole('switch', { name: 'Cursor' }));
  expect(setConfig.mock.calls).toEqual([['skillsCompat', written]]);
});
