import { CanvasTexture } from 'three';

import { generateCrackPaths, strokeCrackPaths } from './crack-paths';

export const TEXTURE_SIZE = 512;
/** Weak emissive colour of the shell, so that an egg without cracks glows, too. */
const SHELL_GLOW = '#141414';
const SCALE_ROWS = 14;
const SCALE_COLUMNS = 20;

export function makeCanvas(): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = TEXTURE_SIZE;
  return canvas;
}

/** Textures of the shell: a bump map for its relief and an emissive map for the light in its cracks. */
export function makeShellTextures() {
  const scales = drawScales();
  const relief = makeCanvas();
  relief.getContext('2d')?.drawImage(scales, 0, 0);
  const light = makeCanvas();
  const bumpMap = new CanvasTexture(relief);
  const emissiveMap = new CanvasTexture(light);

  function showCracks(crackCount: number): void {
    const paths = generateCrackPaths(crackCount);
    const grooves = relief.getContext('2d');
    if (grooves) {
      grooves.clearRect(0, 0, TEXTURE_SIZE, TEXTURE_SIZE);
      grooves.drawImage(scales, 0, 0);
      strokeCrackPaths(grooves, paths, '#000000', 4);
      bumpMap.needsUpdate = true;
    }
    const glow = light.getContext('2d');
    if (glow) {
      glow.fillStyle = SHELL_GLOW;
      glow.fillRect(0, 0, TEXTURE_SIZE, TEXTURE_SIZE);
      strokeCrackPaths(glow, paths, '#ffffff', 6, { color: '#ffffff', blur: 8 });
      emissiveMap.needsUpdate = true;
    }
  }
  showCracks(0);
  return { bumpMap, emissiveMap, showCracks };
}

/** Rows of half circles that overlap like the scales of a fish. */
function drawScales(): HTMLCanvasElement {
  const canvas = makeCanvas();
  const ctx = canvas.getContext('2d');
  if (!ctx) return canvas;
  ctx.fillStyle = '#808080';
  ctx.fillRect(0, 0, TEXTURE_SIZE, TEXTURE_SIZE);
  ctx.strokeStyle = '#383838';
  ctx.lineWidth = 3;
  const width = TEXTURE_SIZE / SCALE_COLUMNS;
  const height = TEXTURE_SIZE / SCALE_ROWS;
  for (let row = 0; row < SCALE_ROWS; row++) {
    const shift = row % 2 ? width / 2 : 0;
    for (let column = -1; column <= SCALE_COLUMNS; column++) {
      ctx.beginPath();
      ctx.arc(column * width + shift + width / 2, row * height, width / 2, 0, Math.PI);
      ctx.stroke();
    }
  }
  return canvas;
}
