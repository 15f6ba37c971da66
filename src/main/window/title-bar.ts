/*
 * Turns the stored colour theme and the light or dark mode into a pair of colours, and gives the
 * main window's frame the background one. Nothing here watches for changes: each update reads the
 * settings anew, so it has to be called after a theme has changed.
 */
import type { ColorTheme } from '../../shared/types/settings';
import { getMainWindow } from '../ipc/main-window';
import { getColorTheme, getTheme } from '../settings/config-store';
import { getDesktop } from './desktop';

interface OverlayColors {
  color: string;
  symbolColor: string;
}

const OVERLAY_COLORS: Record<ColorTheme, Record<'light' | 'dark', OverlayColors>> = {
  reredorid: {
    light: { color: '#FAFAF8', symbolColor: '#1A1A2E' },
    dark: { color: '#0F0F14', symbolColor: '#EDEDF0' },
  },
  cupertino: {
    light: { color: '#F5F5F7', symbolColor: '#1D1D1F' },
    dark: { color: '#1C1C1E', symbolColor: '#F5F5F7' },
  },
  gruvbox: {
    light: { color: '#FBF1C7', symbolColor: '#3C3836' },
    dark: { color: '#282828', symbolColor: '#EBDBB2' },
  },
  aurora: {
    light: { color: '#F0FAFB', symbolColor: '#0F2B3C' },
    dark: { color: '#0A1628', symbolColor: '#E4F0FB' },
  },
  linear: {
    light: { color: '#FFFFFF', symbolColor: '#1A1A2E' },
    dark: { color: '#010102', symbolColor: '#F7F8F8' },
  },
};

export function getOverlayColors(isDark: boolean): OverlayColors {
  return OVERLAY_COLORS[getColorTheme()][isDark ? 'dark' : 'light'];
}

export function resolveIsDark(): boolean {
  const theme = getTheme();
  // A stored 'system' asks the desktop, and counts as light while there is none. A stored value
  // other than 'system' and 'dark' means light too, so an unknown name still gets valid colours.
  return theme === 'system' ? (getDesktop()?.prefersDark() ?? false) : theme === 'dark';
}

/** The window's frame follows the theme. macOS keeps the one that the window was made with. */
export function updateTitleBarOverlay(): void {
  // The system draws the buttons itself and picks their colour to suit the bar.
  if (process.platform !== 'darwin') getMainWindow()?.setFrameColor(getOverlayColors(resolveIsDark()).color);
}
