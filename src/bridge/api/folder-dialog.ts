import { CREATE_FOLDER, FOLDER_CHOSEN, FOLDER_DIALOG_WANTED, LIST_FOLDERS } from '../../shared/folder-list';
import type { Transport } from '../transport';

/** The folder picker that the window draws itself where the system has no folder dialog (see `selectFolder`). */
export const createFolderDialogApi = ({ on, request }: Transport) => ({
  onWanted: on(FOLDER_DIALOG_WANTED),
  list: request(LIST_FOLDERS),
  create: request(CREATE_FOLDER),
  choose: request(FOLDER_CHOSEN),
});

export type FolderDialogApi = ReturnType<typeof createFolderDialogApi>;
