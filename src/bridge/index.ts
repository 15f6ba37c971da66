import { PAGE_GLOBALS, PAGE_ORIGIN, type PageStart } from '../shared/wire';
import { createApi, type FilePathUtils } from './api';
import { createFolderDialogApi } from './api/folder-dialog';
import { createInternalApi } from './api/internal';
import { connect } from './connection';
import { createFileTransfer } from './file-transfer';
import {
  blockNavigation,
  disableWheelZoom,
  forwardShortcuts,
  hideBrowser,
  prepareLook,
  reportState,
} from './page-setup';

const call = takeGlobal(PAGE_GLOBALS.call) as (text: string) => void;
const start = takeGlobal(PAGE_GLOBALS.start) as PageStart;

// The bridge script also runs in iframes of the same process. An iframe can show any web page, so it gets no bridge.
if (window === window.top && location.origin === PAGE_ORIGIN) {
  const applyLook = prepareLook();
  const connection = connect(call, applyLook);
  const { tell, ask, receive, transport } = connection;
  const fileTransfer = createFileTransfer(ask, receive);

  exposeOnce(PAGE_GLOBALS.receiver, { receive, ...fileTransfer.receiver });
  const filePathUtils: FilePathUtils = { getPathForFile: fileTransfer.getPathForFile };
  expose('api', Object.freeze(createApi(transport, start.marks.includes('--window-type=pet'))));
  expose('filePathUtils', Object.freeze(filePathUtils));
  expose('folderDialog', Object.freeze(createFolderDialogApi(transport)));
  expose('internal', Object.freeze(createInternalApi(transport)));

  applyLook(start.look);
  forwardShortcuts(start, (key) => tell(['shortcut', key]));
  disableWheelZoom();
  hideBrowser();
  blockNavigation((url) => tell(['link', url]));
  reportState(tell);
}

function takeGlobal(name: string): unknown {
  const value: unknown = Reflect.get(window, name);
  Reflect.deleteProperty(window, name);
  return value;
}

function expose(name: string, value: object): void {
  Object.defineProperty(window, name, { value, enumerable: true });
}

/** Defines a global that can be read once: the main process reads it first, later scripts find nothing. */
function exposeOnce(name: string, value: object): void {
  const get = () => {
    Reflect.deleteProperty(window, name);
    return value;
  };
  Object.defineProperty(window, name, { get, configurable: true });
}
