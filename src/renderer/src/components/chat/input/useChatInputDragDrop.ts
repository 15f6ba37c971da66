import { type DragEvent, useState } from 'react';

import { findFilesOnDisk, getFilePaths } from './get-file-paths';

/** Drag and drop of files onto an element; anything else that is dropped there is ignored. */
export function useChatInputDragDrop(onDropFiles: (paths: string[]) => void) {
  const [isDragOver, setIsDragOver] = useState(false);
  const stopEvent = (event: DragEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };

  return {
    isDragOver,
    dropProps: {
      onDragOver(event: DragEvent) {
        stopEvent(event);
        const hasFiles = event.dataTransfer.types.includes('Files');
        event.dataTransfer.dropEffect = hasFiles ? 'copy' : 'none';
        setIsDragOver(hasFiles);
      },
      onDragLeave(event: DragEvent) {
        stopEvent(event);
        const isStillInside =
          event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget);
        if (!isStillInside) setIsDragOver(false);
      },
      async onDrop(event: DragEvent) {
        stopEvent(event);
        setIsDragOver(false);
        const paths = await getFilePaths(findFilesOnDisk(event.dataTransfer));
        if (paths.length > 0) onDropFiles(paths);
      },
    },
  };
}
