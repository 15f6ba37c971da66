import { beforeEach } from 'vitest';

import type { InternalApi } from '../../../src/bridge/api/internal';
import { loadDrafts } from '../../../src/renderer/src/services/drafts';

/** Each test begins with a page on which nothing was typed. */
beforeEach(async () => {
  window.internal = {
    findMovedNote: async () => null,
    readDrafts: async () => ({ vaultPath: '/vault', drafts: {} }),
    keepDraft: async () => {},
    setPointerAreas: async () => {},
  } as Partial<InternalApi> as InternalApi;
  await loadDrafts();
});
