import type { NoteTreeNode } from '../../../shared/types/notes';
import { createImageCache } from './image-cache';

/** Captures the id of a video from every usual form of a link to it. */
export const YOUTUBE_RE = /(?:youtube\.com\/(?:watch\?v=|embed\/|shorts\/)|youtu\.be\/)([A-Za-z0-9_-]{11})/;

export interface CoverTarget {
  kind: 'youtube' | 'https' | 'local' | 'none';
  target: string;
}

/** Classifies the cover of a note. Images over unencrypted HTTP are not loaded. */
export function resolveUrlOrPath(text: string): CoverTarget {
  if (/^https:\/\//i.test(text)) {
    const id = YOUTUBE_RE.exec(text)?.[1];
    return id ? { kind: 'youtube', target: id } : { kind: 'https', target: text };
  }
  return /^http:\/\//i.test(text) ? { kind: 'none', target: '' } : { kind: 'local', target: text };
}

export const youtubeThumbUrl = (id: string): string => `https://img.youtube.com/vi/${id}/hqdefault.jpg`;

/**
 * Cover images; their links are resolved in the vault. Not shared with the cache of the images within notes, where the
 * same key can name another file.
 */
export const imageDataCache = createImageCache();

/** All notes below a folder, in the order of the tree. */
export function collectNotesRecursive(folder: Pick<NoteTreeNode, 'children'>): NoteTreeNode[] {
  return (folder.children ?? []).flatMap((node) => [
    ...(node.type === 'note' ? [node] : []),
    ...collectNotesRecursive(node),
  ]);
}
