import type { BridgeApi, FilePathUtils } from '../../bridge/api';

declare global {
  interface Window {
    api: BridgeApi;
    filePathUtils: FilePathUtils;
  }
}
