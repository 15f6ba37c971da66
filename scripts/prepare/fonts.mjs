import { spawnSync } from 'node:child_process';

import { canInstallPackages, tryToInstallPackages } from './debian.mjs';

/** What the window writes besides Latin letters, by the language code that fontconfig knows it under. */
const FONTS = [
  { name: 'Chinese letters', language: 'zh', package: 'fonts-wqy-microhei' },
  { name: 'emoji', language: 'und-zsye', package: 'fonts-noto-color-emoji' },
];

/** Installs missing fonts where that is allowed and says so elsewhere. The program also works without them. */
export async function offerFonts() {
  if (process.platform !== 'linux') return; // other systems bring such fonts along
  const missing = FONTS.filter(({ language }) => hasFont(language) === false);
  if (missing.length === 0) return;
  if (canInstallPackages() && !(await tryToInstallPackages(...missing.map((font) => font.package)))) return;
  const names = missing.map(({ name }) => name).join(' and ');
  console.log(
    `No font for ${names} is installed: the window will show boxes in their place. ` +
      'Noto Sans CJK and Noto Color Emoji bring them.',
  );
}

/** Undefined where fontconfig has no command to ask. */
function hasFont(language) {
  const { status, stdout } = spawnSync('fc-list', [`:lang=${language}`, 'family'], { encoding: 'utf8' });
  return status === 0 ? stdout.trim() !== '' : undefined;
}
