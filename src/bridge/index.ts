import { PAGE_GLOBALS, PAGE_ORIGIN, type PageStart } from '../shared/wire';
import { createApi, type FilePathUtils } from './api';
import { createFolderDialogApi } from './api/folder-dialog';
import { connect } from './connection';
import { keepToItself, prepareLook, refuseWheelZoom, reportState, takeShortcuts } from './page-manners';
import { createParcels } from './parcels';

const call = takeGlobal(PAGE_GLOBALS.call) as (text: string) => void;
const start = takeGlobal(PAGE_GLOBALS.start) as PageStart;

// This script also runs in frames of the same process, and a frame may hold anything: it gets nothing.
if (window === window.top && location.origin === PAGE_ORIGIN) {
  const wear = prepareLook();
  const connection = connect(call, wear);
  const { tell, ask, receive, transport } = connection;
  const parcels = createParcels(ask, receive);

  offerOnce(PAGE_GLOBALS.receiver, { receive, ...parcels.receiver });
  const filePathUtils: FilePathUtils = { getPathForFile: parcels.getPathForFile };
  offer('api', Object.freeze(createApi(transport, start.marks.includes('--window-type=pet'))));
  offer('filePathUtils', Object.freeze(filePathUtils));
  offer('folderDialog', Object.freeze(createFolderDialogApi(transport)));

  wear(start.look);
  takeShortcuts(start, (key) => tell(['shortcut', key]));
  refuseWheelZoom();
  keepToItself((url) => tell(['link', url]));
  reportState(tell);
}

function takeGlobal(name: string): unknown {
  const value: unknown = Reflect.get(window, name);
  Reflect.deleteProperty(window, name);
  return value;
}

function offer(name: string, value: object): void {
  Object.defineProperty(window, name, { value, enumerable: true });
}

/** For the main process, which takes it at once; after that it is nobody else's to find. */
function offerOnce(name: string, value: object): void {
  const get = () => {
    Reflect.deleteProperty(window, name);
    return value;
  };
  Object.defineProperty(window, name, { get, configurable: true });
}
