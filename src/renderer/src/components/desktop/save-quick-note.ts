import { fileTimeToSecond } from '../../../../shared/file-time';

/** True when the text is one web address and nothing else. */
export const isWebAddress = (text: string): boolean => /^https?:\/\/\S+$/i.test(text);

/** Saves a quick note to the inbox, with a timestamp as its name. */
export async function saveQuickNote(text: string, inboxPath: string, now = new Date()): Promise<void> {
  const folder = inboxPath.trim().replace(/\/+$/, '') || 'Inbox'; // the person may have emptied the setting
  const path = `${folder}/${fileTimeToSecond(now)}`;
  let free = `${path}.md`;
  for (let number = 2; await exists(free); number++) free = `${path}-${number}.md`;
  await window.api.writeFile(free, text); // overwrites an existing note, so the name must be free
}

async function exists(path: string): Promise<boolean> {
  const { error } = await window.api.readFileContent(path);
  // Not a missing file: every other name would fail the same way
  if (error && !error.includes('ENOENT')) throw new Error(error);
  return !error;
}
