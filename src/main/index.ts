import './settings/settings-phrase'; // first, before any child process inherits it
import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import { hasDisplay, ownScreen, type ScreenVariables, startDesktop } from '../platform/desktop';
import { claimSingleInstance, findBrowser, openExternal } from '../platform/desktop/system';
import { IPC_CHANNELS } from '../shared/ipc-channels';
import { isRecord, messageOf, textList } from '../shared/values';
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

// Without a listener, Node.js opens a debugger port for this signal, where other programs could read the API keys.
process.on('SIGUSR1', () => {});

const { MARIGROVE_INVISIBLE, MARIGROVE_DEBUGGING, MARIGROVE_TELL_PAINT } = process.env;
const inDist = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const { data } = appFolders();

/** Changes with each build: the files of a new one do not fit a program that has started from the old ones. */
const BUILD = statSync(fileURLToPath(import.meta.url)).mtimeMs;

/** From the program's entry in the menu of programs. */
const QUIT = '--quit';

const instance = await claimSingleInstance(data, {
  message: { args: process.argv.slice(2), build: BUILD, screen: ownScreen() },
  onSecondStart(message) {
    const { args, build, screen } = isRecord(message) ? message : {};
    if (typeof build === 'number' && build !== BUILD) {
      void desktop.quit();
      return 'make room';
    }
    if (textList(args).includes(QUIT)) {
      void desktop.quit();
      return 'stay';
    }
    if (isRecord(screen)) desktop.moveToScreen(screen as ScreenVariables);
    void startedUp.then(({ activate }) => activate(textList(args)));
    return 'stay';
  },
}).catch((error) => {
  console.error(`${APP_NAME} cannot write to its folder ${data}: ${messageOf(error)}`);
  process.exit(1);
});
if ('hasAnswered' in instance) {
  const owner = instance.processId ? `process ${instance.processId}` : 'that process';
  if (!instance.hasAnswered) {
    console.error(`${APP_NAME} is running already but does not answer. End ${owner} and start again.`);
    process.exit(1);
  }
  // The running instance shows its window.
  if (!hasDisplay(ownScreen())) {
    console.log(`${APP_NAME} is running already, as ${owner}. There is no screen here for its window.`);
  }
  process.exit();
}

if (process.argv.includes(QUIT)) process.exit(); // nothing is running

const browser = findBrowser();
if (!browser) {
  console.error('Please install Chromium, Google Chrome or Microsoft Edge, which draws the window.');
  process.exit(1);
}

// The browser needs half a second to start, and everything else loads in that time.
const desktop = startDesktop({
  name: APP_NAME,
  entry: {
    icon: inDist('../resources/icon.png'),
    command: [process.execPath, inDist('../scripts/start.mjs')],
    quitArgument: QUIT,
  },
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
desktop.started.catch((error) => {
  console.error(`The window cannot be opened: ${messageOf(error)}`);
  process.exitCode = 1;
  void desktop.quit();
});
// For performance measurements: prints when the first paint was visible.
if (MARIGROVE_TELL_PAINT) void desktop.firstPaint.then((atMs) => console.log(`painted ${atMs}`));
if (!desktop.isVisible()) {
  console.log(
    'No screen was found, so there is no window. Tasks and bots run all the same; Control+C ends the program.',
  );
}

const startedUp = import('./start-up').then((program) => {
  program.startUp(desktop);
  return program;
});
startedUp.catch((error) => {
  console.error(messageOf(error)); // such as settings without their passphrase
  process.exitCode = 1;
  void desktop.quit();
});
