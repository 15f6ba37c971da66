import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

import { workerFiles } from './scripts/worker-files.ts';

const freshHome = './tests/support/fresh-home.ts';
/** Named tests, as in `npm test -- sessions`, run on a quiet machine: they fail soon. */
const isNarrowed = process.argv.slice(3).some((argument) => !argument.startsWith('-'));
// Long timeouts, because a busy or small machine may be slow; a test that hangs is still found.
const timeouts = {
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: isNarrowed ? 8000 : 20_000 } },
};

const NO_STORAGE = '--no-experimental-webstorage';

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [workerFiles()],
        test: {
          ...timeouts,
          name: 'node',
          environment: 'node',
          include: ['src/{main,platform,shared,bridge}/**/*.test.ts'],
          setupFiles: [freshHome],
        },
      },
      {
        plugins: [react()],
        test: {
          ...timeouts,
          name: 'dom',
          // Newer versions of Node have a storage of their own, which would take the place of the page's.
          execArgv: process.allowedNodeEnvironmentFlags.has(NO_STORAGE) ? [NO_STORAGE] : [],
          environment: 'happy-dom',
          globals: true, // lets the testing library unmount after each test
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['./tests/support/window/no-drafts.ts', './tests/support/window/window-rules.ts'],
          // Pages may link style sheets and scripts; the tests need none of them.
          environmentOptions: { happyDOM: { settings: { handleDisabledFileLoadingAsSuccess: true } } },
          css: { include: [/palettes/] }, // other style sheets arrive empty
        },
      },
      {
        // End-to-end tests in a real window; they need a build in dist/.
        test: {
          ...timeouts,
          name: 'stories',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          sequence: { groupOrder: 1 }, // after the unit tests, which would slow the windows down
          maxWorkers: 4, // each drives a browser of its own
          env: { PAGE_TIMEOUT_MS: isNarrowed ? '10000' : '30000' },
        },
      },
    ],
  },
});
