/*
 * Puts a bracketed line in the language of the window in place of media, since the agent reads
 * text only.
 */
import { inWindowLanguage } from '../settings/window-language';
import type { InboundAttachment } from './types';

/** What the agent reads of a picture or file. */
export function describeMedia(media: Omit<InboundAttachment, 'fileId'> | undefined): string {
  switch (media?.kind) {
    case 'photo':
      return inWindowLanguage({ en: '[The user sent a picture]', zh: '[用户发送了一张图片]' });
    case 'sticker': {
      // The space belongs to the emoji, so that a sticker without one leaves no gap before the
      // bracket.
      const emoji = media.emoji ? ` ${media.emoji}` : '';
      return inWindowLanguage({ en: `[The user sent a sticker${emoji}]`, zh: `[用户发送了贴纸${emoji}]` });
    }
    case 'document': {
      const { filename } = media;
      return filename
        ? inWindowLanguage({ en: `[The user sent a file: ${filename}]`, zh: `[用户发送了文件：${filename}]` })
        : inWindowLanguage({ en: '[The user sent a file]', zh: '[用户发送了一个文件]' });
    }
    // Reached when there is no media at all.
    case undefined:
      return '';
  }
}
