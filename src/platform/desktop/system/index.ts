export { findBrowser } from './find-browser';
export { userFolders, type UserFolders } from './user-folders';
export { openExternal, openPath, showItemInFolder } from './open-with-system';
export { claimSingleInstance, type InstanceClaim } from './single-instance';
export { createTray, type Tray, type TrayOptions } from './tray';
export type { TrayMenu, TrayMenuItem } from './tray-menu';
export { createFolder, listFolders } from './list-folders';
export { pickFolder } from './pick-folder';
export { loadHiddenPage, type HiddenPageOptions, refuseMissingPage } from './hidden-page';
