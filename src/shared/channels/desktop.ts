/*
 * Links the page to the desktop: a folder choice that may come back null, paths and addresses to
 * open, and an event that carries an address.
 */
import { event, request } from '../channel';

export const DESKTOP_CHANNELS = {
  SELECT_FOLDER: request<[], string | null>('dialog:select-folder'),
  SHOW_IN_FOLDER: request<[filePath: string], void>('dialog:show-in-folder'),
  OPEN_EXTERNAL: request<[url: string], void>('shell:open-external'),

  WEBVIEW_OPEN_URL: event<string>('webview:open-url'),
};
