import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

import { homeEnvironment } from './home-environment';

/** Every test file gets a home folder of its own, so that no test reads or writes the developer's settings. */
const home = mkdtempSync(join(tmpdir(), 'marigrove-home-'));
Object.assign(process.env, homeEnvironment(home));

afterAll(() => rmSync(home, { recursive: true, force: true }));
