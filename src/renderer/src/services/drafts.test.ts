/*
 * Plays the main process by replacing readDrafts, then compares what readDraft gives after
 * loadDrafts with what keepDraft was given before.
 */
import { expect, test } from 'vitest';

import { keepDraft, loadDrafts, readDraft } from './drafts';

test('what is typed while another vault opens stays', async () => {
  keepDraft('quick-capture', 'sk');
  window.internal.readDrafts = async () => {
    // Typed while the read is under way, so the answer below still has the older text.
    keepDraft('quick-capture', 'sk-12');
    return { vaultPath: '/other', general: { 'quick-capture': 'sk' }, ofVault: {} };
  };
  await loadDrafts();
  expect(readDraft('quick-capture')).toBe('sk-12');
});

test('another vault leaves a typed secret in its form', async () => {
  const typed = { name: 'Mine', apiKey: 'sk-1' };
  keepDraft('provider:1', typed, ['name']);
  window.internal.readDrafts = async () => ({
    vaultPath: '/third',
    general: { 'provider:1': { name: 'Mine' } },
    ofVault: {},
  });
  await loadDrafts('ofVault');
  expect(readDraft('provider:1')).toEqual(typed);
});
