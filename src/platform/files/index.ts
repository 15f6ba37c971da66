export { fileIdentity, fileState, isSettled } from './file-identity';
export { flushFile, flushFolder, flushFolderSync, flushTree } from './flush-to-disk';
export { isFileStem } from './is-file-stem';
export { isFolderEmpty, listFolder, listNotes } from './list-folder';
export { openWithLog } from './open-with-log';
export { createNumbered, numberedPath } from './numbered-path';
export { followOwnChanges, type OwnChange, rememberOwnChange, rememberOwnDeletion } from './own-changes';
export { readPlainFile, readPlainFileSync, readPlainText, withPlainFile } from './read-plain-file';
export { readUtf8, readUtf8Sync } from './read-utf8';
export { setAside, setDatabaseAside } from './set-aside';
export { changeSharedJson, readSharedJson, type SharedJson } from './shared-json';
export {
  FileChangedError,
  isTemporaryFile,
  removeLeftovers,
  replaceFileSync,
  writeFileAtomic,
  writeFileAtomicSync,
} from './write-file-atomic';
