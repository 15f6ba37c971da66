import type { BridgeApi, FilePathUtils } from '../../bridge/api';
import type { FolderDialogApi } from '../../bridge/api/folder-dialog';
import type { UnfinishedWorkApi } from '../../bridge/api/unfinished-work';

declare global {
  interface Window {
    api: BridgeApi;
    filePathUtils: FilePathUtils;
    folderDialog: FolderDialogApi;
    unfinishedWork: UnfinishedWorkApi;
  }
}
