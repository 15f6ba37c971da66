/*
 * Checks that the description and tags of a preset follow the language of the window, also when it
 * changes while the hook is mounted.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';

import type { SkillListItem } from '../../../../shared/types/skills';
import { setPageLanguage } from '../../lib/language';
import { usePresetWords } from './use-preset-words';

const skill = (description: string, tags?: string[], isPreset = true): SkillListItem => ({
  id: 'a',
  name: 'a',
  description,
  source: 'vault',
  isPreset,
  tags,
});

// A tag such as 'PARA' is expected in both languages. The last row turns off `isPreset`, so its
// mixed text must come back whole.
test.each<[string, SkillListItem, zh: [string, string[]?], en: [string, string[]?]]>([
  [
    'both halves',
    skill('用 Flux。写「周回顾」。Use it. For v2.', ['收件箱', 'inbox', 'PARA']),
    ['用 Flux。写「周回顾」。', ['收件箱', 'PARA']],
    ['Use it. For v2.', ['inbox', 'PARA']],
  ],
  ['one language alone', skill('写文章。API 说明'), ['写文章。API 说明'], ['写文章。API 说明']],
  [
    "a person's own skill",
    skill('煮茶。Tea', ['搜索'], false),
    ['煮茶。Tea', ['搜索']],
    ['煮茶。Tea', ['搜索']],
  ],
])('a skill with %s is drawn in the language of the window', (_, stored, zh, en) => {
  setPageLanguage('zh');
  const { result } = renderHook(() =>
    usePresetWords([stored])?.map(({ description, tags }) => [description, tags]),
  );
  expect(result.current).toEqual([[zh[0], zh[1]]]);
  // Switches the language without mounting again, so the second check holds only if the hook
  // reacts to the change. `act` lets the resulting render finish first.
  act(() => setPageLanguage('en'));
  expect(result.current).toEqual([[en[0], en[1]]]);
});
