/*
 * Tells the type checker which extra properties `window` has in the renderer; it creates none at
 * run time.
 */
import type { BridgeApi, FilePathUtils } from '../../bridge/api';
import type { FolderDialogApi } from '../../bridge/api/folder-dialog';
import type { InternalApi } from '../../bridge/api/internal';

declare global {
  interface Window {
    api: BridgeApi;
    filePathUtils: FilePathUtils;
    folderDialog: FolderDialogApi;
    internal: InternalApi;
  }
}
