import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { setPreviewRefreshTrigger } from '../../../../hooks/chat/useFilePreviewState';
import { createLogger } from '../../../../lib/logger';
import { writeDeliverableFile } from './write-deliverable-file';

const log = createLogger('deliverables');

type OpenFilePreview = (path: string) => void;

/** What is opened beside the conversation; everything else belongs to the system's own programs. */
const PREVIEW_IN_APP: ReadonlySet<string> = new Set(['document', 'html', 'data', 'chart']);

/** A click on the card. */
export async function openDeliverable(
  deliverable: Deliverable,
  onOpenFilePreview?: OpenFilePreview,
): Promise<void> {
  const { source, sourceRef, type } = deliverable;
  try {
    if (source === 'file' && sourceRef) {
      if (onOpenFilePreview && PREVIEW_IN_APP.has(type)) onOpenFilePreview(sourceRef);
      else await window.api.openFile(sourceRef);
    } else if ((source === 'canvas' && sourceRef && onOpenFilePreview) || type === 'html') {
      const path = await writeOwnFile(deliverable);
      if (!path) return;
      if (!onOpenFilePreview) return await window.api.openFile(path);
      onOpenFilePreview(path);
      setPreviewRefreshTrigger((previous) => previous + 1); // its tab may be open with what was there before
    }
  } catch (error) {
    log.warn('A deliverable could not be opened:', error);
  }
}

export async function showDeliverableInFolder(deliverable: Deliverable): Promise<void> {
  const { source, sourceRef } = deliverable;
  try {
    const path = source === 'file' && sourceRef ? sourceRef : await writeOwnFile(deliverable);
    if (path) await window.api.showItemInFolder(path);
  } catch (error) {
    log.warn('A deliverable could not be shown in its folder:', error);
  }
}

/** Some deliverables are no files until someone wants to have them as one. */
async function writeOwnFile(deliverable: Deliverable): Promise<string | undefined> {
  const text = await textOf(deliverable);
  return text ? writeDeliverableFile(deliverable, text) : undefined;
}

async function textOf({ content, source, sourceRef }: Deliverable): Promise<string> {
  if (content) return content;
  if (source !== 'canvas' || !sourceRef) return '';
  const canvas = await window.api.canvasRead(sourceRef).catch(() => null);
  return canvas?.content ?? '';
}
