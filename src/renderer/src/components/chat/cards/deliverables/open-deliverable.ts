import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { findPresentPath } from '../../../../hooks/chat/useDeliverables';
import { setPreviewRefreshTrigger } from '../../../../hooks/chat/useFilePreviewState';
import { createLogger } from '../../../../lib/logger';
import { openFile, openPage, opensOutside, showInFolder } from '../../../../lib/open-outside';
import { writeDeliverableFile } from './write-deliverable-file';

const log = createLogger('deliverables');

type OpenFilePreview = (path: string) => void;

/** Types that open in the preview panel; all others open in the system's default program. */
const PREVIEW_IN_APP: ReadonlySet<string> = new Set(['document', 'data', 'chart']);

/** Opens a deliverable in the preview panel or in the default program. */
export async function openDeliverable(
  deliverable: Deliverable,
  onOpenFilePreview?: OpenFilePreview,
): Promise<void> {
  const { source, sourceRef, type } = deliverable;
  const open = async (path: string, isNote = false) => {
    const isReadable = isNote || (PREVIEW_IN_APP.has(type) && !opensOutside(path));
    if (!onOpenFilePreview || !isReadable) return openFile(path);
    onOpenFilePreview(path);
    setPreviewRefreshTrigger((previous) => previous + 1); // an open tab may show what has been written anew, or deleted
  };
  try {
    if (source === 'file' && sourceRef) await open(await findPresentPath(sourceRef));
    else if (source === 'url' && /^https?:/i.test(sourceRef ?? '')) await openPage(sourceRef ?? '');
    else {
      const path = await writeOwnFile(deliverable);
      if (path) await open(path, source === 'canvas');
    }
  } catch (error) {
    log.warn('A deliverable could not be opened:', error);
  }
}

export async function showDeliverableInFolder(deliverable: Deliverable): Promise<void> {
  const { source, sourceRef } = deliverable;
  try {
    const isFile = source === 'file' && sourceRef;
    const path = await (isFile ? findPresentPath(sourceRef) : writeOwnFile(deliverable));
    if (path) await showInFolder(path);
  } catch (error) {
    log.warn('A deliverable could not be shown in its folder:', error);
  }
}

/** Writes a deliverable that is no file yet (inline text or a canvas) to the vault; undefined when it has no text. */
async function writeOwnFile(deliverable: Deliverable): Promise<string | undefined> {
  const { content, source, sourceRef = '' } = deliverable;
  const canvas = source === 'canvas' ? await window.api.canvasRead(sourceRef).catch(() => null) : null;
  const hasFile = canvas && (canvas.content || canvas.meta.status === 'published');
  if (hasFile) return (await window.api.canvasPublish(sourceRef))?.publishedPath;
  return content ? writeDeliverableFile(deliverable, content) : undefined;
}
