import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A pixel as 0xRRGGBB. */
export type Color = number;

export type Screen = Awaited<ReturnType<typeof openScreen>>;

/** Starts a virtual display (Xvfb) on which windows are drawn as on a person's screen. */
export async function openScreen() {
  const folder = mkdtempSync(join(tmpdir(), 'screen-'));
  const server = spawn(
    'Xvfb',
    ['-displayfd', '1', '-screen', '0', '1400x900x24', '-fbdir', folder, '-nolisten', 'tcp'],
    {
      stdio: ['ignore', 'pipe', 'ignore'],
    },
  );
  const failed = once(server, 'error').then(([cause]) => {
    throw new Error('Xvfb is missing', { cause });
  });
  const [number] = await Promise.race([once(server.stdout, 'data'), failed]);
  return {
    display: `:${String(number).trim()}`,
    /** What is on the screen now. */
    picture: () => readPicture(join(folder, 'Xvfb_screen0')),
    close() {
      server.kill();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

const COLOR_ENTRY_BYTES = 12;

/** Reads the screen's memory, a file in the X window dump format: header, colour table, and four bytes a pixel. */
function readPicture(file: string) {
  const dump = readFileSync(file);
  const field = (index: number) => dump.readUInt32BE(index * 4);
  const [headerBytes, width, height, rowBytes, colors] = [field(0), field(4), field(5), field(12), field(19)];
  const start = headerBytes + colors * COLOR_ENTRY_BYTES;
  const colorAt = (x: number, y: number): Color => dump.readUInt32LE(start + y * rowBytes + x * 4) & 0xffffff;
  return {
    colorAt,
    /** The number of pixels of this colour. */
    count(color: Color): number {
      let found = 0;
      for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) if (colorAt(x, y) === color) found++;
      return found;
    },
  };
}
