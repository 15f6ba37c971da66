import { Image } from 'lucide-react';

import { useText } from '../../../../lib/language';

const TEXT = {
  en: { failed: 'This image could not be loaded:' },
  zh: { failed: '图片加载失败:' },
};

/** Stands in the place of an image whose file is gone or cannot be read. */
export function FailedImage({ name }: { name: string }) {
  const text = useText(TEXT);
  return (
    <span className="image-note" data-failed>
      <Image />
      {text.failed} {name}
    </span>
  );
}
