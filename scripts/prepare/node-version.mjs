import { stop } from './step.mjs';

/** Checked before anything is installed, which takes minutes. */
export function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  const isSupported = major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22;
  if (!isSupported) stop(`Marigrove needs Node 20.19, 22.12 or newer; this is ${process.versions.node}.`);
}
