import { create } from 'zustand';

import { nameOf } from '../../../shared/note-tree';
import { decodeAddress } from './decode-address';
import { LimitedCache } from './limited-cache';

/** Characters of all images in a cache: some 50 MB. */
const MOST_CHARACTERS = 50_000_000;

const caches: Map<string, string>[] = [];

/** A cache of images as data URLs, by the path of the note, "::" and the address of the image in it. */
export function createImageCache(): Map<string, string> {
  const cache = new LimitedCache<string>(MOST_CHARACTERS, ({ length }) => length);
  caches.push(cache);
  return cache;
}

/** A counter that is incremented when images have left a cache: those on screen are then loaded again. */
export const useForgottenImages = create(() => 0);

/** Cache invalidation, when a file has changed. Without a path all images go, because another vault has been opened. */
export function forgetImages(path?: string): void {
  if (path?.endsWith('.md')) return; // by far the most changes
  const name = path && nameOf(path.replaceAll('\\', '/'));
  let hasForgotten = false;
  for (const cache of caches) {
    for (const key of cache.keys()) {
      const address = decodeAddress(key.slice(key.lastIndexOf('::')));
      if (name && !address.includes(name)) continue;
      cache.delete(key);
      hasForgotten = true;
    }
  }
  if (hasForgotten) useForgottenImages.setState((count) => count + 1, true);
}
