/*
 * Turns drag events on an element into a highlight flag and a list of file paths. The caller
 * spreads dropProps on the element and draws by isDragOver, which dragging over sets and leaving
 * or dropping clears.
 */
import { type DragEvent, useState } from 'react';

import { explainNoFile, findFilesOnDisk, getFilePaths, hasFiles } from './get-file-paths';

/** Drag and drop of files onto an element; anything else that is dropped there is ignored. */
export function useChatInputDragDrop(onDropFiles: (paths: string[]) => void) {
  const [isDragOver, setIsDragOver] = useState(false);
  const stopEvent = (event: DragEvent) => {
    // Without this on dragover, the browser would not allow a drop here.
    event.preventDefault();
    event.stopPropagation();
  };

  return {
    isDragOver,
    dropProps: {
      onDragOver(event: DragEvent) {
        stopEvent(event);
        const isWelcome = hasFiles(event.dataTransfer);
        event.dataTransfer.dropEffect = isWelcome ? 'copy' : 'none';
        setIsDragOver(isWelcome);
      },
      onDragLeave(event: DragEvent) {
        stopEvent(event);
        // The event also fires when the pointer moves onto a child, and clearing the flag then
        // would make the highlight flicker.
        const isStillInside =
          event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget);
        if (!isStillInside) setIsDragOver(false);
      },
      async onDrop(event: DragEvent) {
        stopEvent(event);
        setIsDragOver(false);
        // Read before the first await: the browser empties dataTransfer once the event is over.
        const files = findFilesOnDisk(event.dataTransfer);
        if (files.length === 0 && hasFiles(event.dataTransfer)) return explainNoFile();
        const paths = await getFilePaths(files);
        if (paths.length > 0) onDropFiles(paths);
      },
    },
  };
}
