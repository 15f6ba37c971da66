import { useEffect, useState } from 'react';

import { errorOf, FAILURES } from '../../../../../../shared/failures';
import { createTaskQueue } from '../../../../../../shared/task-queue';
import { messageOf } from '../../../../../../shared/values';
import { createImageCache, useForgottenImages } from '../../../../lib/image-cache';
import { isEmbedAddress, readEmbedAddress } from '../../obsidian-embed';

/** Local images; kept until their file changes. */
export const imageDataCache = createImageCache();

/** One at a time: each image that is shown moves others out of sight, which then need not be loaded. */
const enqueue = createTaskQueue();

interface ImageData {
  /** Source for an image element. */
  data?: string;
  error?: string;
}

/** True for image files, which a page cannot read itself; http, data and blob URLs load without help. */
export const isLocalImage = (address: string): boolean =>
  address !== '' && !/^(?:http|data:|blob:)/.test(address);

/**
 * Loads an image file through the bridge; the address of any other image is returned as it is. An image that is
 * not wanted yet is only taken from the cache. `side` limits the pixels of its shorter side: photos of a camera are some 10 MB each.
 */
export function useImageData(address: string, notePath = '', isWanted = true, side?: number): ImageData {
  const key = `${notePath}::${address}`;
  const [loaded, setLoaded] = useState<ImageData & { key?: string }>({});
  const forgotten = useForgottenImages();
  const isDue = isWanted || loaded.key === key || imageDataCache.has(key);

  useEffect(() => {
    if (!isDue || !isLocalImage(address)) return;
    let current = true;
    const show = (image: ImageData) => current && setLoaded({ key, ...image }); // stays when it leaves the cache
    // Before its turn: searches that begin together share one walk through the vault.
    const found = imageDataCache.has(key) ? undefined : findImage(address, notePath);
    found?.catch(() => {}); // reported when it is its turn
    const load = async () => {
      const path = () => found ?? findImage(address, notePath);
      const data = imageDataCache.get(key) ?? (await window.api.imageGetData(await path(), side));
      imageDataCache.set(key, data);
      show({ data });
    };
    enqueue(async () => current && (await load())).catch((error) => show({ error: messageOf(error) }));
    return () => {
      current = false;
    };
  }, [key, address, notePath, isDue, forgotten, side]);

  if (!isLocalImage(address)) return { data: address };
  return loaded.key === key ? loaded : { data: imageDataCache.get(key) };
}

async function findImage(address: string, notePath: string): Promise<string> {
  if (!isEmbedAddress(address)) return address;
  const link = readEmbedAddress(address);
  const path = await window.api.resolveObsidianImagePath(notePath, link);
  if (!path) throw errorOf(FAILURES.noImageAt, { link });
  return path;
}
