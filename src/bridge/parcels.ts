import type { FromPage } from '../shared/wire';

/**
 * Files are how the DevTools pipe carries what it is too slow or has no words for: the main process puts a large answer
 * into a file input, and learns the path of a dropped file from the file object itself.
 */
export function createParcels(
  ask: (describe: (id: number) => FromPage) => Promise<unknown>,
  receive: (pieces: string[]) => void,
) {
  const input = Object.assign(document.createElement('input'), { type: 'file' });
  const dropped = new Map<number, File>();

  return {
    receiver: {
      input,
      /** The pieces lie in the file one after the other, each of so many bytes. */
      async receiveFile(lengths: number[]) {
        const bytes = await input.files![0]!.arrayBuffer(); // `text` takes three times as long
        input.value = '';
        receive(decodePieces(bytes, lengths));
      },
      takeDropped(id: number) {
        const file = dropped.get(id);
        dropped.delete(id);
        return file;
      },
    },
    getPathForFile: (file: File) =>
      ask((id) => {
        dropped.set(id, file);
        return ['file path', id];
      }) as Promise<string>,
  };
}

function decodePieces(bytes: ArrayBuffer, lengths: number[]): string[] {
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true }); // a note may begin with one, and keeps it
  let start = 0;
  return lengths.map((length) => {
    const piece = new Uint8Array(bytes, start, length);
    start += length;
    return decoder.decode(piece);
  });
}
