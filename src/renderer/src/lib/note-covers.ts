import type { NoteTreeNode } from '../../../shared/types/notes';

/** Finds the id of a video in any of the forms in which links to it are shared. */
export const YOUTUBE_RE = /(?:youtube\.com\/(?:watch\?v=|embed\/|shorts\/)|youtu\.be\/)([A-Za-z0-9_-]{11})/;

interface CoverTarget {
  kind: 'youtube' | 'https' | 'local' | 'none';
  target: string;
}

/** Says what a note's cover points at. Pictures are not loaded over an open connection. */
export function resolveUrlOrPath(text: string): CoverTarget {
  if (/^https:\/\//i.test(text)) {
    const id = YOUTUBE_RE.exec(text)?.[1];
    return id ? { kind: 'youtube', target: id } : { kind: 'https', target: text };
  }
  return /^http:\/\//i.test(text) ? { kind: 'none', target: '' } : { kind: 'local', target: text };
}

export const youtubeThumbUrl = (id: string): string => `https://img.youtube.com/vi/${id}/hqdefault.jpg`;

/** Cover pictures as data URLs, by the note's path, "::" and the cover it names; kept for as long as the window. */
export const imageDataCache = new Map<string, string>();

/** Every note below a folder, each one before what lies below it. */
export function collectNotesRecursive(folder: NoteTreeNode): NoteTreeNode[] {
  return (folder.children ?? []).flatMap((node) => [
    ...(node.type === 'note' ? [node] : []),
    ...collectNotesRecursive(node),
  ]);
}
