/**
 * Files on disk among pasted or dropped items. Many programs copy an image along with a text: that one has no file on
 * disk and no file system entry. Call this before the first await: afterwards the event has no items.
 */
export const findFilesOnDisk = ({ items }: DataTransfer): File[] =>
  [...items].filter((item) => item.webkitGetAsEntry()).flatMap((item) => item.getAsFile() ?? []);

/** Absolute paths of files; those that have none are left out. */
export async function getFilePaths(files: File[]): Promise<string[]> {
  const paths = await Promise.all(files.map((file) => window.filePathUtils.getPathForFile(file)));
  return paths.filter(Boolean);
}
