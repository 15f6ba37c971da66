import type { Sharp, SharpOptions } from 'sharp';

const HEADER_BYTES = 54;
/** Windows bitmaps hold blue, green, red. */
const SWAP_RED_AND_BLUE: [[number, number, number], [number, number, number], [number, number, number]] = [
  [0, 0, 1],
  [0, 1, 0],
  [1, 0, 0],
];

/** Decodes an uncompressed Windows bitmap (BMP), which the image library cannot read. Undefined for any other file. */
export async function readBitmap(
  file: Buffer,
  sharp: (pixels: Buffer, options: SharpOptions) => Sharp,
): Promise<Sharp | undefined> {
  if (file.length < HEADER_BYTES || file.toString('latin1', 0, 2) !== 'BM') return undefined;
  const [start, width, rows] = [file.readUInt32LE(10), file.readInt32LE(18), file.readInt32LE(22)];
  const [bits, compression] = [file.readUInt16LE(28), file.readUInt32LE(30)];
  const height = Math.abs(rows); // negative when the upper row comes first
  const channels = bits === 32 ? 4 : 3;
  const rowBytes = Math.ceil((width * channels) / 4) * 4;
  const isPlain = (bits === 24 && compression === 0) || (bits === 32 && [0, 3].includes(compression));
  if (!isPlain || width <= 0 || height === 0 || start + rowBytes * height > file.length) return undefined;
  const rowAt = (row: number) => file.subarray(start + row * rowBytes).subarray(0, width * channels);
  const pixels = Buffer.concat(Array.from({ length: height }, (_, row) => rowAt(row)));
  // Its fourth channel is mostly empty, and would count as transparency.
  const colors = await sharp(pixels, { raw: { width, height, channels } }).removeAlpha().raw().toBuffer();
  return sharp(colors, { raw: { width, height, channels: 3 } })
    .flip(rows > 0)
    .recomb(SWAP_RED_AND_BLUE);
}
