import { event, request } from './channel';

/** What lies in one folder of the disk. */
export interface FolderList {
  path: string;
  /** Missing at the top of the disk. */
  parent?: string;
  folders: { name: string; path: string }[];
}

/** Channels of the folder picker that the window draws itself where the system has no folder dialog. */
export const FOLDER_DIALOG_WANTED = event('dialog:folder-dialog-wanted');
/** Without a path: the home folder. */
export const LIST_FOLDERS = request<[path: string | undefined], FolderList>('dialog:list-folders');
/** Makes a folder in the folder `parent` and lists it. */
export const CREATE_FOLDER = request<[parent: string, name: string], FolderList>('dialog:create-folder');
/** Null when the person cancels. */
export const FOLDER_CHOSEN = request<[path: string | null], void>('dialog:folder-chosen');
