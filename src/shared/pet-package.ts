import type { ChatStatus } from './types/chat';
import type { PetAnimation, PetAnimationId, PetManifest } from './types/pet';
import { isRecord, textOr } from './values';

/** The rules of the Codex pet format: a folder with a `pet.json` and one spritesheet on a fixed grid. */

/** A cell's size in pixels, and how many cells the spritesheet has. */
export const CODEX_PET_FRAME = { width: 192, height: 208, columns: 8, rows: 9 };

export const CODEX_PET_ANIMATIONS: readonly PetAnimation[] = [
  { id: 'idle', row: 0, frames: 8, durationMs: 1100 },
  { id: 'running-right', row: 1, frames: 8, durationMs: 900 },
  { id: 'running-left', row: 2, frames: 8, durationMs: 900 },
  { id: 'waving', row: 3, frames: 8, durationMs: 1100 },
  { id: 'jumping', row: 4, frames: 8, durationMs: 900 },
  { id: 'failed', row: 5, frames: 8, durationMs: 1300 },
  { id: 'waiting', row: 6, frames: 8, durationMs: 1200 },
  { id: 'running', row: 7, frames: 8, durationMs: 1000 },
  { id: 'review', row: 8, frames: 8, durationMs: 1200 },
];

const ALIASES: Record<string, PetAnimationId> = {
  wave: 'waving',
  run: 'running',
  jump: 'jumping',
  failure: 'failed',
};

const STATE_OF_STATUS: Record<ChatStatus, PetAnimationId> = {
  ready: 'idle',
  submitted: 'waiting',
  streaming: 'running',
  error: 'failed',
};

interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The bottom right corner of the work area. */
export const calculatePetWindowPosition = ({
  workArea,
  window,
  margin,
}: {
  workArea: Rectangle;
  window: Pick<Rectangle, 'width' | 'height'>;
  margin: number;
}) => ({
  x: workArea.x + workArea.width - window.width - margin,
  y: workArea.y + workArea.height - window.height - margin,
});

/** Joins in the style of the root, because the path may come from another system than this one. */
export function joinPath(rootPath: string, childPath: string): string {
  if (/^([a-z]:[\\/]|\/|\\\\)/i.test(childPath)) return childPath;
  const separator = rootPath.includes('\\') ? '\\' : '/';
  return rootPath.replace(/[\\/]+$/, '') + separator + childPath.replace(/^[\\/]+/, '');
}

export function normalizeAnimationId(id: string): PetAnimationId | null {
  const name = id.trim().toLowerCase().replaceAll('_', '-');
  const known = CODEX_PET_ANIMATIONS.find((animation) => animation.id === name);
  return known?.id ?? (Object.hasOwn(ALIASES, name) ? (ALIASES[name] ?? null) : null);
}

/** The standard animations with the manifest's overrides; a later override of the same one adds to the earlier. */
export function readManifestAnimations(raw: Record<string, unknown>): PetAnimation[] {
  const overrides = [raw.animations, raw.states].find(Array.isArray) ?? [];
  const animations = CODEX_PET_ANIMATIONS.map((animation) => ({ ...animation }));
  for (const override of overrides.filter(isRecord)) {
    const id = normalizeAnimationId(firstText(override, 'id', 'name', 'state'));
    const animation = animations.find((known) => known.id === id);
    if (!animation) continue;
    const { row, frames, durationMs, duration } = override;
    if (typeof row === 'number') animation.row = row;
    if (typeof frames === 'number') animation.frames = frames;
    const length = typeof durationMs === 'number' ? durationMs : duration;
    if (typeof length === 'number') animation.durationMs = length;
  }
  return animations;
}

/** The content of a `pet.json`, checked. Throws when it describes no pet. */
export function normalizeCodexPetManifest(raw: unknown, rootPath: string): PetManifest {
  if (!isRecord(raw)) throw new Error('pet.json must be an object.');
  const id = firstText(raw, 'id', 'slug', 'name');
  if (!id) throw new Error('pet.json is missing id.');
  const spritesheet = firstText(raw, 'spritesheetPath', 'spritesheet', 'spriteSheet');
  if (!spritesheet) throw new Error('pet.json is missing spritesheetPath.');
  return {
    id,
    name: firstText(raw, 'displayName', 'name', 'id', 'slug') || id,
    description: firstText(raw, 'description'),
    rootPath,
    spritesheetPath: joinPath(rootPath, spritesheet),
    frame: CODEX_PET_FRAME,
    animations: readManifestAnimations(raw),
  };
}

/** The trimmed text of the first key that is present. That key decides, even when its value is empty or no text. */
function firstText(record: Record<string, unknown>, ...keys: string[]): string {
  const key = keys.find((name) => record[name] !== undefined && record[name] !== null);
  return key === undefined ? '' : textOr(record[key], '').trim();
}

export const resolvePetAnimationState = (status: ChatStatus): PetAnimationId => STATE_OF_STATUS[status];

/** How many frames of a spritesheet's row to play: empty cells at its end are left out. */
export const resolvePlayableFrameCount = (isVisible: boolean[], frames: number): number =>
  Math.max(1, isVisible.slice(0, frames).lastIndexOf(true) + 1);
