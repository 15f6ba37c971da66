import { homedir } from 'node:os';
import { join } from 'node:path';

import { findProgram, isProgram } from './find-program';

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
  return findProgram(...NAMES_ON_PATH) ?? installedBrowsers().find(isProgram);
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
