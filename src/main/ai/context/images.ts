import { stat } from 'node:fs/promises';

import { readPlainFile } from '../../../platform/files';
import type { ImageRef } from '../../../shared/types/messages';
import { log } from '../../logging/logger';
import { askOnce } from '../../model/ask-once';
import type { ModelSetting } from '../../model/model-access';
import { readBitmap } from './read-bitmap';

const logger = log.scope('ai-service');

/** Larger images are resized so that their longer side has this many pixels. */
const MAX_DIMENSION = 1280;
const JPEG_QUALITY = 80;

const DESCRIBE_PROMPT =
  '请用中文简洁描述这张图片的内容。如果是截图，描述界面中的关键元素和信息。控制在 200 字以内。';
const DESCRIBE_SYSTEM_PROMPT = '你是一个图片描述助手。简洁准确地描述图片内容。';

export interface ProcessedImage {
  /** Of the original file. */
  path: string;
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

/** LRU cache of the prepared images, because the next questions send them again. */
const prepared = new Map<string, ProcessedImage>();
const MAX_PREPARED = 20;

/** Resizes and compresses an image for a model request. Rejects when the file is not an image. */
export async function processImageForLLM(path: string): Promise<ProcessedImage> {
  const { size, mtimeMs } = await stat(path);
  const key = [path, size, mtimeMs].join(' ');
  const image = prepared.get(key) ?? (await prepareImage(path));
  prepared.delete(key);
  prepared.set(key, image);
  const [oldest] = prepared.keys();
  if (prepared.size > MAX_PREPARED && oldest) prepared.delete(oldest);
  return image;
}

async function prepareImage(path: string): Promise<ProcessedImage> {
  const original = await readPlainFile(path);
  const { default: sharp } = await import('sharp'); // loaded lazily: large and rarely needed
  const jpeg = await ((await readBitmap(original, sharp)) ?? sharp(original))
    .rotate() // applies the EXIF orientation
    .resize({ width: MAX_DIMENSION, height: MAX_DIMENSION, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: 'white' }) // JPEG has no transparency, and dark text would be unreadable on black
    .jpeg({ quality: JPEG_QUALITY })
    .toBuffer();
  return {
    path,
    base64: jpeg.toString('base64'),
    mimeType: 'image/jpeg',
    originalSize: original.length,
    compressedSize: jpeg.length,
  };
}

/** Prepares images for a model with vision. The notice names those that cannot be read, or the model would guess. */
export async function prepareImages(
  refs: readonly ImageRef[],
): Promise<{ images: ProcessedImage[]; notice: string }> {
  const toKilobytes = (bytes: number) => `${Math.round(bytes / 1024)}KB`;
  const images: ProcessedImage[] = [];
  const unreadable: string[] = [];
  for (const { path } of refs) {
    try {
      const image = await processImageForLLM(path);
      const sizes = [image.originalSize, image.compressedSize].map(toKilobytes).join(' → ');
      logger.info(`Image processed: ${path} (${sizes})`);
      images.push(image);
    } catch (error) {
      logger.warn(`Failed to process image: ${path}`, error);
      unreadable.push(fileNameOf(path));
    }
  }
  const names = unreadable.join(', ');
  const notice =
    names &&
    `[系统提示：用户附带的图片 (${names}) 无法读取，你看不到它的内容。请告知用户换用 PNG 或 JPEG 格式。]`;
  return { images, notice };
}

const fileNameOf = (path: string): string => path.split(/[/\\]/).at(-1) ?? path;

/** Describes images in words, for a chat model without vision. An image that fails gets a placeholder. */
export async function describeImages(
  images: ImageRef[],
  setting: ModelSetting,
  signal?: AbortSignal,
): Promise<ImageDescription[]> {
  const config = { ...setting, supportsVision: true };
  const descriptions: ImageDescription[] = [];
  for (const { path } of images) {
    const fileName = fileNameOf(path);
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
