import type { FromPage } from '../shared/wire';

/**
 * Transfers through a file input what the DevTools pipe carries too slowly or cannot express: the main process puts a
 * large answer into the input, and reads the path of a dropped file from its File object.
 */
export function createFileTransfer(
  ask: (describe: (id: number) => FromPage) => Promise<unknown>,
  receive: (pieces: string[]) => void,
) {
  const input = Object.assign(document.createElement('input'), { type: 'file' });
  const dropped = new Map<number, File>();

  return {
    receiver: {
      input,
      /** The file holds the pieces one after another; `lengths` are their sizes in bytes. */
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
  // Keeps the byte order mark (BOM) that a note may begin with.
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
  let start = 0;
  return lengths.map((length) => {
    const piece = new Uint8Array(bytes, start, length);
    start += length;
    return decoder.decode(piece);
  });
}
