import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

export interface UserFolders {
  /** Persistent files: settings, stores, the browser's profile. */
  data: string;
  logs: string;
  /** Files that may be deleted at any time. */
  cache: string;
}

/**
 * The paths where this system keeps a program's files for the current user. The folders are not created here. Do not
 * cache the result: the home folder can change, as it does between tests.
 */
export function userFolders(applicationName: string): UserFolders {
  const home = homedir();
  // A relative path in one of these variables counts as not set.
  const from = (variable: string, ...fallback: string[]) => {
    const value = process.env[variable];
    return value && isAbsolute(value) ? value : join(home, ...fallback);
  };
  if (process.platform === 'darwin') {
    const library = join(home, 'Library');
    return {
      data: join(library, 'Application Support', applicationName),
      logs: join(library, 'Logs', applicationName),
      cache: join(library, 'Caches', applicationName),
    };
  }
  if (process.platform === 'win32') {
    const local = join(from('LOCALAPPDATA', 'AppData', 'Local'), applicationName);
    return {
      data: join(from('APPDATA', 'AppData', 'Roaming'), applicationName),
      logs: join(local, 'Logs'),
      cache: join(local, 'Cache'),
    };
  }
  return {
    data: join(from('XDG_DATA_HOME', '.local', 'share'), applicationName),
    logs: join(from('XDG_STATE_HOME', '.local', 'state'), applicationName, 'logs'),
    cache: join(from('XDG_CACHE_HOME', '.cache'), applicationName),
  };
}
