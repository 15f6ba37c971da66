import { afterAll, beforeEach } from 'vitest';

import type { InternalApi } from '../../../src/bridge/api/internal';
import { loadDrafts } from '../../../src/renderer/src/services/drafts';

/** Each test begins with a page on which nothing was typed. */
beforeEach(async () => {
  window.internal = {
    findMovedNote: async () => null,
    readDrafts: async () => ({ vaultPath: '/vault', general: {}, ofVault: {} }),
    keepDrafts: async () => {},
    setPointerAreas: async () => {},
  } as Partial<InternalApi> as InternalApi;
  await loadDrafts();
});

afterAll(() => loadDrafts()); // ends its timer, which would fire when the page is gone
