import { FOLDER_CHOSEN, FOLDER_DIALOG_WANTED, LIST_FOLDERS } from '../../shared/folder-list';
import type { Transport } from '../transport';

/** For the dialog that the window draws when `selectFolder` finds none on this machine. */
export const createFolderDialogApi = ({ on, request }: Transport) => ({
  onWanted: on(FOLDER_DIALOG_WANTED),
  list: request(LIST_FOLDERS),
  choose: request(FOLDER_CHOSEN),
});

export type FolderDialogApi = ReturnType<typeof createFolderDialogApi>;
