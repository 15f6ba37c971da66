import { readFileSync, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';

import { tryTo } from '../../../shared/values';
import { findPrograms, isProgram } from './find-program';

const NAMES_ON_PATH = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
];

const IN_APPLICATION_FOLDERS = ['Google Chrome', 'Chromium', 'Microsoft Edge'].map((name) =>
  join(`${name}.app`, 'Contents', 'MacOS', name),
);

const IN_PROGRAM_FOLDERS = [
  join('Google', 'Chrome', 'Application', 'chrome.exe'),
  join('Chromium', 'Application', 'chrome.exe'),
  join('Microsoft', 'Edge', 'Application', 'msedge.exe'),
];

/** An installed Chrome, Chromium or Edge; what the person names in CHROME_PATH comes first. */
export function findBrowser(): string | undefined {
  const chosen = process.env.CHROME_PATH;
  if (chosen && isProgram(chosen)) return chosen;
  const onPath = findPrograms(NAMES_ON_PATH);
  return onPath.find((program) => !isSnap(program)) ?? onPath[0] ?? installedBrowsers().find(isProgram);
}

/**
 * The folder for all files that a browser shares with us. Ubuntu packs Chromium as a snap, which may use neither hidden
 * folders of the home folder nor the system's temporary files, but a folder of its own.
 */
export const folderForBrowser = (program: string, usual: string): string =>
  isSnap(program) ? join(homedir(), 'snap', 'chromium', 'common', basename(usual)) : usual;

const LONGEST_SCRIPT = 10_000;

function isSnap(program: string): boolean {
  const path = tryTo(() => realpathSync(program)) ?? program;
  if (path === '/usr/bin/snap' || path.startsWith('/snap/')) return true;
  // Ubuntu's "chromium-browser" is a script that starts the snap.
  const script = tryTo(() => (statSync(path).size < LONGEST_SCRIPT ? readFileSync(path, 'latin1') : ''));
  return /^#!.*\n[^]*\/snap\/bin\//.test(script ?? '');
}

function installedBrowsers(): string[] {
  const within = (folders: (string | undefined)[], places: string[]) =>
    places.flatMap((place) => folders.flatMap((folder) => (folder ? [join(folder, place)] : [])));
  if (process.platform === 'darwin') {
    return within(['/Applications', join(homedir(), 'Applications')], IN_APPLICATION_FOLDERS);
  }
  if (process.platform === 'win32') {
    const { ProgramFiles, LOCALAPPDATA } = process.env;
    return within([ProgramFiles, process.env['ProgramFiles(x86)'], LOCALAPPDATA], IN_PROGRAM_FOLDERS);
  }
  return [];
}
