import { expect, test } from 'vitest';

import { keepDraft, loadDrafts, readDraft } from './drafts';

test('what is typed while another vault opens stays', async () => {
  keepDraft('quick-capture', 'sk');
  window.internal.readDrafts = async () => {
    keepDraft('quick-capture', 'sk-12');
    return { vaultPath: '/other', general: { 'quick-capture': 'sk' }, ofVault: {} };
  };
  await loadDrafts();
  expect(readDraft('quick-capture')).toBe('sk-12');
});
