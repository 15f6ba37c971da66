/*
 * Opens the demo window or, with `--shot`, saves a picture of one view. The options are read
 * first, so that a wrong one ends the command before the long preparation starts. Then the demo
 * module is loaded from its TypeScript source and gets the chosen settings.
 */
import { resolve } from 'node:path';
import { parseArgs } from 'node:util';

import { prepare } from './prepare.mjs';
import { stop } from './prepare/step.mjs';
import { root } from './project.mjs';

const VIEWS =
  'chat, schedules, inbox, notes, agent, mcp, tools, skills, dashboard, memory, channels, settings, showcase';
const USAGE = `npm run demo                                opens the window with a sample vault
npm run demo -- --watch                     builds the page after each change
npm run demo -- --shot FILE [--view VIEW]   saves a picture of a view

--theme light|dark   --color-theme NAME   --language en|zh   --size 1280x800
Views: ${VIEWS}`;

const values = readOptions();
await prepare();
// Dynamic import: it needs the libraries that `prepare` installs.
const { importTypeScript } = await import('./import-typescript.mjs');
const { openDemo, shootDemo } = await importTypeScript(`${root}tests/support/demo.ts`);

const { theme, language, 'color-theme': colorTheme } = values;
/**
 * An option that was not given adds no key, rather than one with the value undefined.
 */
const settings = {
  ...(theme && { theme }),
  ...(language && { language }),
  ...(colorTheme && { colorTheme }),
};
if (values.shot) {
  // `1280x800` becomes 1280 and 800.
  const [width, height] = (values.size ?? '1280x800').split('x').map(Number);
  await shootDemo(settings, { file: resolve(values.shot), view: values.view, width, height });
} else {
  if (values.watch) await watchSources();
  await openDemo(settings);
}
// The watcher of Vite would otherwise keep the process alive.
process.exit();

/** Builds the page anew after each change of its sources; F5 in the window shows it. */
async function watchSources() {
  const { build } = await import('vite');
  // With `watch` set, `build` returns a watcher instead of a finished result.
  const watcher = await build({
    configFile: `${root}vite.config.ts`,
    build: { watch: {}, emptyOutDir: false },
  });
  // Not END, which comes after an error as well; Vite prints that one itself.
  watcher.on('event', ({ code }) => {
    if (code === 'BUNDLE_END') console.log('The page is built. Press F5 in the window to see it.');
  });
}

function readOptions() {
  const text = { type: 'string' };
  const options = {
    help: { type: 'boolean', short: 'h' },
    watch: { type: 'boolean' },
    shot: text,
    view: text,
    size: text,
    theme: text,
    'color-theme': text,
    language: text,
  };
  let chosen;
  try {
    chosen = parseArgs({ options }).values;
  } catch (error) {
    // `parseArgs` throws on an unknown option or a missing value.
    return stop(`${error.message}\n\n${USAGE}`);
  }
  if (chosen.help) {
    console.log(USAGE);
    process.exit();
  }
  // The first view stands in for this check alone; `view` in the result stays undefined when it
  // was not given.
  const view = String(chosen.view ?? VIEWS.split(', ')[0]);
  if (!VIEWS.split(', ').includes(view)) return stop(`There is no view "${view}".\n\n${USAGE}`);
  return chosen;
}
