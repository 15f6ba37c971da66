import { homedir } from 'node:os';
import { join } from 'node:path';

import { userFolders } from '../platform/desktop/system';

export const APP_NAME = 'Marigrove AI';

/** Where the program keeps its own files for the current user, outside any vault. */
export const appFolders = () => userFolders(APP_NAME);

/** What the program keeps for a person, whichever vault is open. The home folder is looked up at each call. */
export const getUserAgentDir = (): string => join(homedir(), '.marigrove');
