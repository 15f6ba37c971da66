import type { BridgeApi, FilePathUtils } from '../../bridge/api';
import type { FolderDialogApi } from '../../bridge/api/folder-dialog';

declare global {
  interface Window {
    api: BridgeApi;
    filePathUtils: FilePathUtils;
    folderDialog: FolderDialogApi;
  }
}
