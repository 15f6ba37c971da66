export { findBrowser } from './find-browser';
export { userFolders, type UserFolders } from './user-folders';
