/*
 * Turns a cover reference into a source for an img. resolveCover sorts it by kind: https addresses
 * are used as they are, YouTube targets become a thumbnail address, and local pictures are fetched
 * through window.api after a short wait and kept in imageDataCache, which the render reads.
 * Without a source, or after it failed to load, a file icon takes its place.
 */
import { FileText } from 'lucide-react';
import { useEffect, useState } from 'react';

import { createTaskQueue } from '../../../../shared/task-queue';
import { useForgottenImages } from '../../lib/image-cache';
import { imageDataCache, youtubeThumbUrl } from '../../lib/note-covers';
import { isPictureFile } from '../../lib/picture-files';
import { resolveCover } from './resolve-cover';

/** Skips the rows that are only scrolled past. */
const WAIT_MS = 80;
/** Sharp on a dense screen, too. */
const PIXELS_PER_POINT = 3;

/** One at a time: each looks for a file and makes a small copy of it. */
const enqueue = createTaskQueue();

interface NoteThumbProps {
  coverRef: string | undefined;
  notePath: string;
  size?: number;
  /** Belongs to the chosen note. */
  active?: boolean;
  radius?: number;
}

/** The cover of a note as a small square, or a placeholder. */
export function NoteThumb({ coverRef, notePath, size = 32, active = false, radius = 6 }: NoteThumbProps) {
  const source = useCoverSource(coverRef, notePath, size * PIXELS_PER_POINT);
  // Holds the failed source instead of a flag, so a different source gets its own try without a
  // reset.
  const [broken, setBroken] = useState<string>();
  return (
    <span
      className="note-thumb"
      data-active={active}
      style={{ width: size, height: size, borderRadius: radius }}
    >
      {source && source !== broken ? (
        <img src={source} alt="" loading="lazy" onError={() => setBroken(source)} />
      ) : (
        <FileText style={{ width: size * 0.45, height: size * 0.45 }} aria-hidden />
      )}
    </span>
  );
}

function useCoverSource(coverRef: string | undefined, notePath: string, side: number): string | undefined {
  const { kind, target } = resolveCover(coverRef);
  const key = `${notePath}::${target}`;
  // The cache is no React state, so this count is raised to render again once an image is in it.
  const [, setLoaded] = useState(0);
  const forgotten = useForgottenImages();

  useEffect(() => {
    // "cover.png#left" can pass by its part before the "#"; the whole is tried as well, since a
    // file name may contain that sign.
    const isPicture = isPictureFile(target) || isPictureFile(target.split('#', 1)[0]!);
    if (kind !== 'local' || !isPicture || imageDataCache.has(key)) return;
    let isWanted = true;
    const load = async () => {
      // Checked again before each call, as the row may have gone while the task stood in the
      // queue.
      const path = isWanted && (await window.api.resolveObsidianImagePath(notePath, target));
      const data = path && isWanted && (await window.api.imageGetData(path, side));
      if (!data || !isWanted) return;
      imageDataCache.set(key, data);
      setLoaded((count) => count + 1);
    };
    const timer = setTimeout(() => void enqueue(load).catch(() => {}), WAIT_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [kind, key, notePath, target, side, forgotten]);

  if (kind === 'https') return target;
  if (kind === 'youtube') return youtubeThumbUrl(target);
  return kind === 'local' ? imageDataCache.get(key) : undefined;
}
