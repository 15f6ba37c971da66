import { beforeEach } from 'vitest';

import { openEndpoints } from './model-endpoint';

let restores: (() => void)[] = [];

/** When a failed test is repeated, the fake models forget the replies and requests of its first try. */
beforeEach(({ task }) => {
  if (task.result?.retryCount) for (const restore of restores) restore();
  else restores = Array.from(openEndpoints, (endpoint) => endpoint.takeSnapshot());
});
