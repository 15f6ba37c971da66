/*
 * Picks a decorative icon by attachment type, hidden from screen readers; `pdf` and `other` look
 * the same.
 */
import { File, FileCode, FileText, Image } from 'lucide-react';

import type { AttachmentType } from './create-attachment';

const ICONS = { markdown: FileText, image: Image, code: FileCode, pdf: File, other: File };

export function FileTypeIcon({ type }: { type: AttachmentType }) {
  const Icon = ICONS[type];
  return <Icon aria-hidden className="size-3.5" />;
}
