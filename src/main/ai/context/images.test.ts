/*
 * Checks the preparation of images for a model: real files are written to a temporary folder, run
 * through `processImageForLLM`, and the resulting JPEG is decoded again to inspect its size and
 * colors. The last test sends images through `describeImages` to a local server that plays the
 * model.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import sharp from 'sharp';
import { expect, test } from 'vitest';

import { playServer } from '../../../../tests/support/played-server';
import { saveProviders } from '../../settings/config-store';
import { describeImages, processImageForLLM } from './images';

const folder = mkdtempSync(join(tmpdir(), 'images-'));

/**
 * Writes a fully transparent picture and returns its path. An orientation needs a JPEG, which
 * loses the transparency; the name comes from the size, and the description test relies on it.
 */
async function picture(width: number, height: number, orientation?: number): Promise<string> {
  const path = join(folder, `${width}x${height}.${orientation ? 'jpg' : 'png'}`);
  const blank = sharp({ create: { width, height, channels: 4, background: '#0000' } });
  await (orientation ? blank.withMetadata({ orientation }).jpeg() : blank.png()).toFile(path);
  return path;
}

// The longer side shrinks to 1280 and the other in proportion: 4000 x 3000 is scaled by 0.32 to
// 1280 x 960. Smaller pictures are not enlarged. The turned one becomes 1000 x 2560 before it is
// resized, hence 500 x 1280.
test.each([
  [4000, 3000, undefined, 1280, 960],
  [1000, 2560, undefined, 500, 1280],
  [1280, 1280, undefined, 1280, 1280],
  [20, 10, undefined, 20, 10],
  [2560, 1000, 6, 500, 1280], // EXIF orientation: rotated by 90 degrees
])(
  'a picture of %i x %i (orientation %j) goes to the model as %i x %i',
  async (width, height, turned, w, h) => {
    const { base64, mimeType } = await processImageForLLM(await picture(width, height, turned));
    const jpeg = sharp(Buffer.from(base64, 'base64'));
    expect(await jpeg.metadata()).toMatchObject({ format: 'jpeg', width: w, height: h });
    expect(mimeType).toBe('image/jpeg');
    if (!turned) expect((await jpeg.stats()).channels[0]?.min).toBe(255); // transparent pixels become white, not black
  },
);

test.each([
  [24, 1],
  [32, 1],
  [32, -1],
])('a Windows bitmap of %i bits goes to the model in its colors (order of rows: %i)', async (bits, order) => {
  const [width, height] = [33, 32];
  // Rows of a bitmap are padded to a multiple of 4 bytes. At 24 bits, 33 pixels take 99 bytes and
  // the row 100, so a reader that ignores the padding would shift the colors; at 32 bits there is
  // none.
  const rowBytes = Math.ceil((width * bits) / 32) * 4;
  const header = Buffer.alloc(54);
  header.write('BM');
  header.writeUInt32LE(54, 10);
  header.writeInt32LE(width, 18);
  header.writeInt32LE(height * order, 22);
  header.writeUInt16LE(bits, 28);
  const row = (color: number[]) =>
    Buffer.alloc(rowBytes, Buffer.alloc((width * bits) / 8, Buffer.from(color.slice(0, bits / 8))));
  // Bytes are in the order blue, green, red. The fourth one is 0 and must not be read as
  // transparency, or the picture would turn white.
  const [red, blue] = [row([0, 0, 255, 0]), row([255, 0, 0, 0])];
  const rows = Array.from({ length: height }, (_, at) => (at < height / 2 ? red : blue));
  const path = join(folder, `${bits}${order}.bmp`);
  // A positive height means that the bottom row is stored first, a negative one that the top row
  // is. Either way the picture is red above and blue below.
  writeFileSync(path, Buffer.concat([header, ...(order > 0 ? rows.toReversed() : rows)]));

  const { base64 } = await processImageForLLM(path);
  const { data, info } = await sharp(Buffer.from(base64, 'base64'))
    .raw()
    .toBuffer({ resolveWithObject: true });
  // JPEG is lossy, so each channel is only compared with the middle value, in rows well away from
  // the edge between the colors at row 16.
  const colorAt = (y: number) =>
    [...data.subarray(y * info.width * 3).subarray(0, 3)].map((part) => part > 128);
  expect([info.width, info.height, colorAt(4), colorAt(28)]).toEqual([
    width,
    height,
    [true, false, false],
    [false, false, true],
  ]);
});

test('an image that cannot be read does not affect the other descriptions', async () => {
  const reply = { choices: [{ message: { role: 'assistant', content: '一只猫' }, finish_reason: 'stop' }] };
  const server = await playServer({ body: JSON.stringify(reply) });
  saveProviders([
    { id: 'eyes', name: 'Eyes', baseURL: server.address, apiKey: 'key-12345', enabled: true, createdAt: 1 },
  ]);
  const images = ['C:\\missing\\a.png', await picture(8, 8)].map((path) => ({ path, mimeType: 'image/png' }));

  expect(await describeImages(images, { providerId: 'eyes', modelId: 'see' })).toEqual([
    { fileName: 'a.png', description: '[图片描述生成失败]' },
    { fileName: '8x8.png', description: '一只猫' },
  ]);
  // The missing file already fails when it is read, so only the second image reaches the server.
  expect(server.requests).toHaveLength(1);
  expect(server.requests[0]?.body).toContain('data:image/jpeg;base64,');
});
