import { toast } from 'sonner';

import { getLanguage } from '../../../lib/language';

const TEXT = {
  en: {
    noFile: 'This picture is not a file yet',
    saveFirst: 'Save it first, then drag the file into the message.',
  },
  zh: { noFile: '这张图片还不是文件', saveFirst: '请先保存图片，再把文件拖入输入框。' },
};

/**
 * Files on disk among pasted or dropped items. Many programs copy an image along with a text: that one has no file on
 * disk and no file system entry. Call this before the first await: afterwards the event has no items.
 */
export const findFilesOnDisk = ({ items }: DataTransfer): File[] =>
  [...items].filter((item) => item.webkitGetAsEntry()).flatMap((item) => item.getAsFile() ?? []);

/** Absolute paths of files; those that have none are left out. */
export async function getFilePaths(files: File[]): Promise<string[]> {
  const paths = await Promise.all(files.map((file) => window.filePathUtils.getPathForFile(file)));
  return paths.filter(Boolean);
}

/** Browsers count every picture as a file. */
export const hasFiles = ({ types }: DataTransfer): boolean => types.includes('Files');

/** For a screenshot, or a picture of a web page. */
export function explainNoFile(): void {
  const { noFile, saveFirst } = TEXT[getLanguage()];
  toast.info(noFile, { description: saveFirst });
}
