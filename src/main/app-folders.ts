import { userFolders } from '../platform/desktop/system';

export const APP_NAME = 'Marigrove AI';

/** Where the program keeps its own files for the current user, outside any vault. */
export const appFolders = () => userFolders(APP_NAME);
