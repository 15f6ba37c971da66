import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { startBrowserProcess } from './browser-process';

test('a browser that does not start says why, and nothing about the message bus', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'marigrove-browser-'));
  const program = join(folder, 'browser');
  const lines = [
    '[1:1:ERROR:ozone_platform_x11.cc:257] Missing X server or $DISPLAY',
    '[1:1:ERROR:env.cc:253] The platform failed to initialize.  Exiting.',
    '[1:2:ERROR:bus.cc:405] Failed to connect to the bus: Could not parse server address',
  ];
  writeFileSync(program, `#!/bin/sh\ncat >&2 <<'END'\n${lines.join('\n')}\nEND\nexit 1\n`);
  chmodSync(program, 0o755);
  const start = startBrowserProcess({ program, profile: join(folder, 'profile'), args: [] }, ({ ended }) =>
    ended.then(() => Promise.reject(new Error('It has ended'))),
  );
  await expect(start).rejects.toThrow(
    /^Missing X server or \$DISPLAY\. The platform failed to initialize\. {2}Exiting\.$/,
  );
});
