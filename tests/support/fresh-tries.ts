import { beforeEach, vi } from 'vitest';

import { openEndpoints } from './model-endpoint';

let restores: (() => void)[] = [];

/** When a failed test is repeated, mocks and fake models forget the calls, replies and requests of its first try. */
beforeEach(({ task }) => {
  if (task.result?.retryCount) {
    vi.clearAllMocks();
    for (const restore of restores) restore();
  } else restores = Array.from(openEndpoints, (endpoint) => endpoint.takeSnapshot());
});
