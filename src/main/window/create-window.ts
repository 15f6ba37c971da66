/*
 * Opens the main window with the stored zoom and lets the keyboard change that zoom. The config
 * store holds the current value: each shortcut reads it, computes the next step, applies it to the
 * window and writes it back.
 */
import type { Desktop, DesktopWindow } from '../../platform/desktop';
import { numberOr } from '../../shared/values';
import { getConfig, setConfig } from '../settings/config-store';
import { getOverlayColors, resolveIsDark } from './title-bar';

const MIN_ZOOM = 0.5;
const MAX_ZOOM = 3;

/** Opens the main window, which hosts the whole UI. */
export function createWindow(desktop: Desktop): DesktopWindow {
  const window = desktop.createWindow({
    width: 1100,
    height: 750,
    isMaximized: true,
    zoom: storedZoom(),
    frameColor: getOverlayColors(resolveIsDark()).color,
  });
  registerZoomShortcuts(window);
  return window;
}

/** Control (Command on macOS) with "+", "-" and "0". */
export function registerZoomShortcuts(window: Pick<DesktopWindow, 'onShortcut' | 'setZoom'>): void {
  // Both "=" and "+" zoom in, because nextZoom treats any key other than "0" and "-" that way.
  window.onShortcut(['=', '+', '-', '0'], (key) => {
    const zoom = nextZoom(storedZoom(), key);
    window.setZoom(zoom);
    setConfig('zoomFactor', zoom);
  });
}

/**
 * The second fallback catches a stored 0, which is a number but no usable zoom.
 */
const storedZoom = () => numberOr(getConfig('zoomFactor'), 1) || 1;

/**
 * Steps stop at the limits: "-" at 0.5 stays 0.5, and "+" at 2.95 gives 3.
 */
export function nextZoom(zoom: number, key: string): number {
  if (key === '0') return 1;
  const next = key === '-' ? Math.max(zoom - 0.1, MIN_ZOOM) : Math.min(zoom + 0.1, MAX_ZOOM);
  return Math.round(next * 100) / 100; // 1.1 + 0.1 is a little more than 1.2
}
