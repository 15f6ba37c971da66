/**
 * Where files lie on disk; pictures that only live in the clipboard or in a web page lie nowhere and are left out.
 * Take the files out of their event before the first await: afterwards the event has none.
 */
export async function getFilePaths(files: File[]): Promise<string[]> {
  const paths = await Promise.all(files.map((file) => window.filePathUtils.getPathForFile(file)));
  return paths.filter(Boolean);
}
