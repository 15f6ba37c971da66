/*
 * Checks which logo a provider id leads to, and what is drawn when there is none.
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';

import { findIconData, ICON_DATA } from './provider-icon-data';
import { ProviderIcon } from './ProviderIcon';

// "glm-other" falls back to the mark of "glm". "constructor" must find nothing, although plain
// objects inherit a property of that name.
test.each([
  ['glm-coding', 'glm'],
  ['glm-other', 'glm'],
  ['google', 'google'],
  ['ant-ling', undefined],
  ['constructor', undefined],
  ['', undefined],
])('%j wears the mark of %s', (id, owner) => expect(findIconData(id)).toBe(owner && ICON_DATA[owner]));

test.each([
  ['kimi', 'K'],
  ['ant-ling', 'A'],
  ['', ''],
])('%j has no mark and gets a ring with %j', (id, letter) => {
  const { container } = render(<ProviderIcon providerId={id} />);
  expect(container.querySelector('circle')).not.toBeNull();
  expect(container.textContent).toBe(letter);
});
