import { type DragEvent, useState } from 'react';

import { findFilesOnDisk, getFilePaths } from './get-file-paths';

/** Lets files be dropped on an element; whatever else is dropped there goes nowhere. */
export function useChatInputDragDrop(onDropFiles: (paths: string[]) => void) {
  const [isDragOver, setIsDragOver] = useState(false);
  const take = (event: DragEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };

  return {
    isDragOver,
    dropProps: {
      onDragOver(event: DragEvent) {
        take(event);
        const hasFiles = event.dataTransfer.types.includes('Files');
        event.dataTransfer.dropEffect = hasFiles ? 'copy' : 'none';
        setIsDragOver(hasFiles);
      },
      onDragLeave(event: DragEvent) {
        take(event);
        const isStillInside =
          event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget);
        if (!isStillInside) setIsDragOver(false);
      },
      async onDrop(event: DragEvent) {
        take(event);
        setIsDragOver(false);
        const paths = await getFilePaths(findFilesOnDisk(event.dataTransfer));
        if (paths.length > 0) onDropFiles(paths);
      },
    },
  };
}
