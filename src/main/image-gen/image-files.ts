import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { extname, join, posix, resolve, win32 } from 'node:path';

import { readPlainFile, writeFileAtomic } from '../../platform/files';
import { DEFAULT_IMAGE_GEN_CONFIG } from '../../shared/default-settings';
import { FAILURES, errorOf } from '../../shared/failures';
import { fileTime } from '../../shared/file-time';
import { findMovedFile } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';

const SLUG_LENGTH = 48;

/** Stores a generated image in the vault's data folder. The returned path has "/" on Windows too. */
export async function writeImageFile(
  image: { bytes: Buffer; mimeType: string },
  prompt: string,
  vaultPath: string,
  outputSubdir: string,
): Promise<{ filePath: string; fileName: string }> {
  const folder = join(vaultPath, '.marigrove', safeOutputSubdir(outputSubdir));
  makeFolder(folder, vaultPath);
  const fileName = `${fileTime()}-${randomUUID()}-${safePromptSlug(prompt)}.${extensionFor(image.mimeType)}`;
  const path = join(folder, fileName);
  await writeFileAtomic(path, image.bytes);
  return { filePath: path.replaceAll('\\', '/'), fileName };
}

export function safeOutputSubdir(outputSubdir: string): string {
  const folder = outputSubdir.trim().replace(/^[/\\]+/, '');
  const isOutside = folder.includes('..') || posix.isAbsolute(folder) || win32.isAbsolute(folder);
  return folder && !isOutside ? folder : DEFAULT_IMAGE_GEN_CONFIG.outputSubdir;
}

/** A slug of the prompt for the file name. Keeps Chinese characters. */
export const safePromptSlug = (prompt: string): string =>
  prompt
    .toLowerCase()
    .replace(/[^a-z0-9\u4e00-\u9fa5]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, SLUG_LENGTH) || 'image';

function extensionFor(mimeType: string): string {
  if (/jpe?g/.test(mimeType)) return 'jpg';
  return mimeType.includes('webp') ? 'webp' : 'png';
}

const MIME_TYPES = new Map([
  ['.jpeg', 'image/jpeg'],
  ['.jpg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'], // the only kind that a browser does not recognise by its content
]);

/** A larger data URL would hold up the window for many seconds, or end it. */
const MAX_SHOWN_SIZE = 100_000_000;

/**
 * Returns an image as a data URL, with `side` as a small square copy. Any path is allowed, because attachments may lie
 * outside the vault.
 */
export async function getImageDataUrl(filePath: string, side?: number): Promise<string> {
  const path = resolve(findMovedFile(filePath));
  const file = await stat(path);
  if (!file.isFile()) throw new Error('This is no file'); // reading a device such as /dev/zero would never end
  if (file.size > MAX_SHOWN_SIZE) throw errorOf(FAILURES.fileTooLarge);
  const bytes = await readPlainFile(path);
  const whole = () =>
    `data:${MIME_TYPES.get(extname(path)) ?? 'image/png'};base64,${bytes.toString('base64')}`;
  return side ? makeThumbnail(bytes, side).catch(whole) : whole(); // the browser reads more kinds, such as BMP
}

/** `side` is that of its shorter side, so that it fills a square without being cut. */
async function makeThumbnail(image: Buffer, side: number): Promise<string> {
  const { default: sharp } = await import('sharp'); // loaded lazily: large and rarely needed
  const copy = await sharp(image)
    .rotate() // applies the EXIF orientation
    .resize(side, side, { fit: 'outside', withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer();
  return `data:image/webp;base64,${copy.toString('base64')}`;
}
