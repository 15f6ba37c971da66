import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

import { workerFiles } from './scripts/worker-files.ts';

const freshHome = './tests/support/fresh-home.ts';

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [workerFiles()],
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/{main,platform,shared,bridge}/**/*.test.ts'],
          setupFiles: [freshHome],
        },
      },
      {
        plugins: [react()],
        test: {
          name: 'dom',
          environment: 'happy-dom',
          globals: true, // lets the testing library unmount after each test
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          // Pages may link style sheets and scripts; the tests need none of them.
          environmentOptions: { happyDOM: { settings: { handleDisabledFileLoadingAsSuccess: true } } },
          css: { include: [/palettes/] }, // other style sheets arrive empty
        },
      },
      {
        // Whole stories through a real window; they need a build in dist/.
        test: {
          name: 'stories',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          testTimeout: 60_000,
          sequence: { groupOrder: 1 }, // after the others, which would slow the windows down
        },
      },
    ],
  },
});
