/**
 * What lies on disk of the things that are pasted or dropped. Many programs copy a picture along with a text: it lies
 * nowhere, and can be told at once by having no entry. Ask before the first await: afterwards the event has no items.
 */
export const findFilesOnDisk = ({ items }: DataTransfer): File[] =>
  [...items].filter((item) => item.webkitGetAsEntry()).flatMap((item) => item.getAsFile() ?? []);

/** Where files lie. One that turns out to lie nowhere is left out. */
export async function getFilePaths(files: File[]): Promise<string[]> {
  const paths = await Promise.all(files.map((file) => window.filePathUtils.getPathForFile(file)));
  return paths.filter(Boolean);
}
