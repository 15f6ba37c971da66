import { Image } from 'lucide-react';
import { useEffect, useState } from 'react';

/** Pixels of the shorter side. */
const SIDE = 48;

/** Thumbnail of an attached image; an icon while it loads or when the file cannot be read. */
export function ImageThumbnail({ fullPath }: { fullPath: string }) {
  const [picture, setPicture] = useState({ fullPath: '', dataUrl: '' });
  const [isBroken, setIsBroken] = useState(false);
  useEffect(() => {
    let isCurrent = true;
    window.api.imageGetData(fullPath, SIDE).then(
      (dataUrl) => isCurrent && setPicture({ fullPath, dataUrl }),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [fullPath]);

  if (isBroken) return null;
  if (picture.fullPath !== fullPath) return <Image aria-hidden className="size-3.5 opacity-40" />;
  return (
    <img
      src={picture.dataUrl}
      alt=""
      className="size-4 shrink-0 rounded-xs object-cover"
      onError={() => setIsBroken(true)}
    />
  );
}
