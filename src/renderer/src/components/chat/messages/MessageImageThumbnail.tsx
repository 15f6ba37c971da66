import { useState } from 'react';

import { nameOf } from '../../../../../shared/note-tree';
import { FailedImage } from '../../reading/markdown/images/FailedImage';
import { useImageData } from '../../reading/markdown/images/use-image-data';

/** Pixels of the shorter side: it is shown 200 wide, on some screens with two pixels for each. */
const SIDE = 400;

/** Thumbnail of an image that the person has sent. Each message loads its own: the next screenshot may be in the same file. */
export function MessageImageThumbnail({ path, messageId }: { path: string; messageId: string }) {
  const { data, error } = useImageData(path, messageId, true, SIDE);
  const [isLoaded, setIsLoaded] = useState(false);
  if (error !== undefined) return <FailedImage name={nameOf(path)} />;
  if (!data) return <span className="thumbnail-placeholder">...</span>;
  return (
    <img
      className="thumbnail"
      src={data}
      alt={nameOf(path)}
      data-loaded={isLoaded || undefined}
      onLoad={() => setIsLoaded(true)}
    />
  );
}
