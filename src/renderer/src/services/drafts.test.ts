import { expect, test } from 'vitest';

import { keepDraft, loadDrafts, readDraft } from './drafts';

test('what is typed while another vault opens stays', async () => {
  keepDraft('key', 'sk');
  window.internal.readDrafts = async () => {
    keepDraft('key', 'sk-12');
    return { vaultPath: '/other', general: { key: 'sk' }, ofVault: {} };
  };
  await loadDrafts();
  expect(readDraft('key')).toBe('sk-12');
});
