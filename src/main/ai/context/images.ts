import { readPlainFile } from '../../../platform/files';
import type { ImageRef } from '../../../shared/types/messages';
import { log } from '../../logging/logger';
import { askOnce } from '../../model/ask-once';
import type { ModelSetting } from '../../model/model-access';

const logger = log.scope('ai-service');

/** Larger images are resized so that their longer side has this many pixels. */
const MAX_DIMENSION = 1280;
const JPEG_QUALITY = 80;

const DESCRIBE_PROMPT =
  '请用中文简洁描述这张图片的内容。如果是截图，描述界面中的关键元素和信息。控制在 200 字以内。';
const DESCRIBE_SYSTEM_PROMPT = '你是一个图片描述助手。简洁准确地描述图片内容。';

export interface ProcessedImage {
  base64: string;
  mimeType: 'image/jpeg';
  /** Both in bytes. */
  originalSize: number;
  compressedSize: number;
}

export interface ImageDescription {
  fileName: string;
  description: string;
}

/** Resizes and compresses an image for a model request. Rejects when the file is not an image. */
export async function processImageForLLM(path: string): Promise<ProcessedImage> {
  const original = await readPlainFile(path);
  const { default: sharp } = await import('sharp'); // loaded lazily: large and rarely needed
  const jpeg = await sharp(original)
    .rotate() // applies the EXIF orientation
    .resize({ width: MAX_DIMENSION, height: MAX_DIMENSION, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: 'white' }) // JPEG has no transparency, and dark text would be unreadable on black
    .jpeg({ quality: JPEG_QUALITY })
    .toBuffer();
  return {
    base64: jpeg.toString('base64'),
    mimeType: 'image/jpeg',
    originalSize: original.length,
    compressedSize: jpeg.length,
  };
}

/** Describes images in words, for a chat model without vision. An image that fails gets a placeholder. */
export async function describeImages(
  images: ImageRef[],
  setting: ModelSetting,
  signal?: AbortSignal,
): Promise<ImageDescription[]> {
  const config = { ...setting, supportsVision: true };
  const descriptions: ImageDescription[] = [];
  for (const { path } of images) {
    const fileName = path.split(/[/\\]/).at(-1) ?? path;
    const description = await describeImage(path, config, signal).catch((error: unknown) => {
      logger.warn(`Failed to describe image ${path}:`, error);
      return '[图片描述生成失败]';
    });
    descriptions.push({ fileName, description: description || '[图片描述为空]' });
  }
  return descriptions;
}

async function describeImage(path: string, config: ModelSetting, signal?: AbortSignal): Promise<string> {
  const { base64, mimeType } = await processImageForLLM(path);
  return askOnce({
    config,
    system: DESCRIBE_SYSTEM_PROMPT,
    prompt: [
      { type: 'text', text: DESCRIBE_PROMPT },
      { type: 'image', data: base64, mimeType },
    ],
    signal,
  });
}
