import type { FromPage } from '../shared/wire';

/**
 * Files are how the DevTools pipe carries what it is too slow or has no words for: the main process puts a large answer
 * into a file input, and learns the path of a dropped file from the file object itself.
 */
export function createParcels(
  ask: (describe: (id: number) => FromPage) => Promise<unknown>,
  receive: (text: string) => void,
) {
  const input = Object.assign(document.createElement('input'), { type: 'file' });
  const dropped = new Map<number, File>();

  return {
    receiver: {
      input,
      async receiveFile() {
        const text = await input.files![0]!.text();
        input.value = '';
        receive(text);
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
