import type { Desktop, DesktopWindow } from '../../platform/desktop';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { calculatePetWindowPosition } from '../../shared/pet-package';
import type { PetLibraryState } from '../../shared/types/pet';
import { endsWithin } from '../../shared/wait-at-most';
import type { WorkArea } from '../../shared/wire';
import { log } from '../logging/logger';
import { getPetConfig } from '../settings/config-store';
import { getDesktop } from '../window/desktop';
import { getOverlayColors, resolveIsDark } from '../window/title-bar';
import { getPetChatState } from './pet-chat-items';
import { listPetLibrary } from './pet-library';

const SIZE = { width: 180, height: 180 };
const MARGIN = 40;
const ZOOM_KEYS = ['=', '+', '-', '0'];
const MAIN_WINDOW_PAINTS_WITHIN_MS = 5_000;

let petWindow: DesktopWindow | undefined;

/** In a narrower window the composer reaches below the pet, which would stand on its buttons Send and Stop. */
const WIDTH_BESIDE_COMPOSER = 1_500;
const COMPOSER_HEIGHT = 100;

function place(workArea: WorkArea): { x: number; y: number } {
  const corner = calculatePetWindowPosition({ workArea, window: SIZE, margin: MARGIN });
  if (workArea.width >= WIDTH_BESIDE_COMPOSER) return corner;
  return { x: corner.x + MARGIN, y: corner.y - COMPOSER_HEIGHT };
}

/** Opens the pet window, or shows the open one. */
export function createPetWindow(): void {
  if (petWindow) return petWindow.show();
  const window = getDesktop()?.createWindow({
    ...SIZE,
    title: 'Marigrove Companion',
    isFloating: true,
    place,
    query: 'windowType=pet',
    marks: ['--window-type=pet'],
    frameColor: getOverlayColors(resolveIsDark()).color,
  });
  if (!window) return;
  petWindow = window;
  window.onShortcut(ZOOM_KEYS, () => {}); // the browser would zoom the main window as well, and keep it so
  window.onClosed(() => {
    window.close();
    if (petWindow === window) petWindow = undefined;
  });
  window.sendWhenHeard(IPC_CHANNELS.PET_CHAT_STATE, getPetChatState());
  tellLibraryState((state) => window.sendWhenHeard(IPC_CHANNELS.PET_LIBRARY_STATE, state));
}

export function closePetWindow(): void {
  petWindow?.close();
  petWindow = undefined;
}

/** At start-up: a second browser would delay the main window, so the pet waits until that one is there. */
export async function initPetWindow({ firstPaint }: Pick<Desktop, 'firstPaint'>): Promise<void> {
  if (!getPetConfig().enabled) return;
  await endsWithin(MAIN_WINDOW_PAINTS_WITHIN_MS, firstPaint);
  if (!getPetConfig().enabled) return;
  log.scope('pet-service').info('Initializing pet window on startup');
  createPetWindow();
}

export function getPetLibraryState(): PetLibraryState {
  const config = getPetConfig();
  return { config, pets: listPetLibrary(config) };
}

export const sendPetChatState = (): void => petWindow?.send(IPC_CHANNELS.PET_CHAT_STATE, getPetChatState());

export function sendPetLibraryState(): void {
  const window = petWindow;
  if (window) tellLibraryState((state) => window.send(IPC_CHANNELS.PET_LIBRARY_STATE, state));
}

/** The pet shows itself also when its library cannot be read. */
function tellLibraryState(tell: (state: PetLibraryState) => void): void {
  try {
    tell(getPetLibraryState());
  } catch (error) {
    log.scope('pet-service').warn('The pet library cannot be read:', error);
  }
}
