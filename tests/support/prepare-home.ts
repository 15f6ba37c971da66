import { existsSync, mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { appFolders } from '../../src/main/app-folders';
import { openStore } from '../../src/main/settings/open-store';
import { DEFAULT_SETTINGS } from '../../src/shared/default-settings';
import type { AppSettings } from '../../src/shared/types/settings';
import { homeEnvironment } from './home-environment';

export interface HomeOptions {
  /** The user's home folder. By default, a temporary one is created. */
  home?: string;
  /** The folder of notes that is open from the start. */
  vault?: string;
  /** Merged into the stored settings before the program starts. */
  settings?: Partial<AppSettings>;
}

/** Prepares a home folder with stored settings, and the environment variables with which the program uses it. */
export function prepareHome({
  home = mkdtempSync(join(tmpdir(), 'marigrove-app-')),
  vault,
  settings,
}: HomeOptions) {
  const env: NodeJS.ProcessEnv = { ...process.env, ...homeEnvironment(home) };
  const dataFolder = inEnvironment(env, () => appFolders().data);
  // An empty vault that was opened before would count as the mount point of a disk that is away.
  if (vault && existsSync(vault)) mkdirSync(join(vault, '.marigrove'), { recursive: true });
  storeSettings(dataFolder, { ...settings, ...(vault && { vaultPath: vault }) });
  return { home, env, dataFolder };
}

function inEnvironment<Answer>(env: NodeJS.ProcessEnv, ask: () => Answer): Answer {
  const own = process.env;
  process.env = env;
  try {
    return ask();
  } finally {
    process.env = own;
  }
}

function storeSettings(dataFolder: string, settings: Partial<AppSettings>): void {
  if (Object.keys(settings).length === 0) return;
  const store = openStore(dataFolder, { settings: DEFAULT_SETTINGS });
  store.set('settings', { ...(store.get('settings') as Partial<AppSettings>), ...settings });
}
