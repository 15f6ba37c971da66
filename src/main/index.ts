import { fileURLToPath } from 'node:url';

import { startDesktop } from '../platform/desktop';
import { claimSingleInstance, findBrowser, openExternal } from '../platform/desktop/system';
import { IPC_CHANNELS } from '../shared/ipc-channels';
import { messageOf } from '../shared/values';
import { APP_NAME, appFolders } from './app-folders';
import { sendToMainWindow } from './ipc/main-window';
import { log } from './logging/logger';
import { setDesktop } from './window/desktop';

/**
 * Channels whose large payloads may be written to temporary files: vault content is on disk anyway, but other payloads
 * may contain keys.
 */
const VAULT_CONTENT =
  /^(fs|db|conv|canvas|memory|skill|analytics):|^(ai:session-load|image:get-data|search:query|tts:get-audio)$/;

const { MARIGROVE_INVISIBLE, MARIGROVE_DEBUGGING, MARIGROVE_TELL_PAINT } = process.env;
const inDist = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const { data } = appFolders();

const instance = await claimSingleInstance(
  data,
  (args) => void import('./start-up').then(({ activate }) => activate(args)),
).catch((error) => {
  console.error(`${APP_NAME} cannot write to its folder ${data}: ${messageOf(error)}`);
  process.exit(1);
});
if (instance === 'unanswered') {
  console.error(
    `${APP_NAME} is running already but does not answer. If its window stays away, end that process and start again.`,
  );
  process.exit(1);
}
if (instance === 'answered') process.exit(); // the running instance shows its window

const browser = findBrowser();
if (!browser) {
  console.error('Please install Chromium, Google Chrome or Microsoft Edge, which draws the window.');
  process.exit(1);
}

// The browser needs half a second to start, and everything else loads in that time.
const desktop = startDesktop({
  name: APP_NAME,
  browser,
  browserArguments: MARIGROVE_DEBUGGING ? ['--remote-debugging-port=0'] : [],
  isInvisible: MARIGROVE_INVISIBLE === '1',
  dataFolder: data,
  pageFolder: inDist('renderer'),
  bridgeScript: inDist('bridge/index.js'),
  answer: async (...request) => (await startedUp).answer(...request),
  mayTouchDisk: (channel) => VAULT_CONTENT.test(channel),
  openLink(url, isEmbedded) {
    if (isEmbedded && /^http/i.test(url)) sendToMainWindow(IPC_CHANNELS.WEBVIEW_OPEN_URL, url);
    else openExternal(url).catch(() => {});
  },
  report: log.scope('window').error,
});
setDesktop(desktop);
// For performance measurements: prints when the first paint was visible.
if (MARIGROVE_TELL_PAINT) void desktop.firstPaint.then((atMs) => console.log(`painted ${atMs}`));
if (!desktop.isVisible) console.log('The window is invisible: there is no display, or none is wanted.');

const startedUp = import('./start-up').then((program) => {
  program.startUp(desktop);
  return program;
});
