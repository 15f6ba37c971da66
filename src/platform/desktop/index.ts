export { startDesktop, type Desktop, type DesktopOptions } from './start-desktop';
export type { DesktopWindow, EventSink, Growth, WindowOptions } from './types';
