import { fileTimeToSecond } from '../../../../shared/file-time';

/** True when the text is one web address and nothing else. */
export const isWebAddress = (text: string): boolean => /^https?:\/\/\S+$/i.test(text);

/** Writes a new note into the inbox, named after the moment. */
export async function saveThought(thought: string, inboxPath: string, now = new Date()): Promise<void> {
  const folder = inboxPath.trim().replace(/\/+$/, '') || 'Inbox'; // the person may have emptied the setting
  const path = `${folder}/${fileTimeToSecond(now)}`;
  let free = `${path}.md`;
  for (let number = 2; await exists(free); number++) free = `${path}-${number}.md`;
  await window.api.writeFile(free, thought); // would replace a note of that name
}

async function exists(path: string): Promise<boolean> {
  const { error } = await window.api.readFileContent(path);
  if (error && !error.includes('ENOENT')) throw new Error(error); // every other name would fail the same way
  return !error;
}
