import { useEffect, useState } from 'react';

import { isEmbedAddress, readEmbedAddress } from '../../obsidian-embed';

/** Pictures from the vault and the disk, by the note that shows them, "::" and their address; kept as long as the window. */
export const imageDataCache = new Map<string, string>();

interface ImageData {
  /** What an image element can show. */
  data?: string;
  error?: string;
}

/** The web's pictures and those inside a text need no help; all others are files, which a page cannot read itself. */
export const isLocalImage = (address: string): boolean =>
  address !== '' && !/^(?:http|data:|blob:)/.test(address);

/** Loads a picture that is a file. */
export function useImageData(address: string, notePath = ''): ImageData {
  const key = `${notePath}::${address}`;
  const [loaded, setLoaded] = useState<ImageData & { key?: string }>({});

  useEffect(() => {
    if (!isLocalImage(address) || imageDataCache.has(key)) return;
    let current = true;
    const show = (image: ImageData) => current && setLoaded({ key, ...image });
    loadImage(address, notePath).then(
      (data) => {
        imageDataCache.set(key, data);
        show({ data });
      },
      (error) => show({ error: error instanceof Error ? error.message : String(error) }),
    );
    return () => {
      current = false;
    };
  }, [key, address, notePath]);

  if (!isLocalImage(address)) return { data: address };
  const cached = imageDataCache.get(key);
  if (cached) return { data: cached };
  return loaded.key === key ? loaded : {};
}

async function loadImage(address: string, notePath: string): Promise<string> {
  if (!isEmbedAddress(address)) return window.api.imageGetData(address);
  const link = readEmbedAddress(address);
  const path = await window.api.resolveObsidianImagePath(notePath, link);
  if (!path) throw new Error(`无法解析图片路径: ${link}`);
  return window.api.imageGetData(path);
}
