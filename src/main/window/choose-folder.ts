import { createFolder, listFolders, pickFolder } from '../../platform/desktop/system';
import { CREATE_FOLDER, FOLDER_CHOSEN, FOLDER_DIALOG_WANTED, LIST_FOLDERS } from '../../shared/folder-list';
import { handle } from '../ipc/handle';
import { sendToMainWindow } from '../ipc/main-window';
import { inWindowLanguage } from '../settings/window-language';
import { getDesktop } from './desktop';

const TITLE = { en: 'Choose a folder', zh: '选择文件夹' };

let finish: ((path: string | null) => void) | undefined;

/** Opens the system's folder dialog, or else one that the page draws. Returns null when the person cancels. */
export async function chooseFolder(): Promise<string | null> {
  // A headless browser window, as in tests, must not open a system dialog.
  const chosen = getDesktop()?.isVisible() ? await pickFolder(inWindowLanguage(TITLE)) : undefined;
  if (chosen !== undefined) return chosen;
  finish?.(null);
  return new Promise((resolve) => {
    finish = resolve;
    sendToMainWindow(FOLDER_DIALOG_WANTED);
  });
}

export function registerFolderDialogHandlers(): void {
  // Access control: a page may only list and make folders for an open dialog.
  const requireDialog = () => {
    if (!finish) throw new Error('No folder is being chosen');
  };
  handle(LIST_FOLDERS, (path) => {
    requireDialog();
    return listFolders(path);
  });
  handle(CREATE_FOLDER, (parent, name) => {
    requireDialog();
    return createFolder(parent, name);
  });
  handle(FOLDER_CHOSEN, (path) => {
    finish?.(path);
    finish = undefined;
  });
}
