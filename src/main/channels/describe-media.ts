import type { InboundAttachment } from './types';

/** What the agent reads of a picture or file. */
export function describeMedia(media: Omit<InboundAttachment, 'fileId'> | undefined): string {
  switch (media?.kind) {
    case 'photo':
      return '[用户发送了一张图片]';
    case 'sticker':
      return `[用户发送了贴纸${media.emoji ? ` ${media.emoji}` : ''}]`;
    case 'document':
      return media.filename ? `[用户发送了文件：${media.filename}]` : '[用户发送了一个文件]';
    case undefined:
      return '';
  }
}
