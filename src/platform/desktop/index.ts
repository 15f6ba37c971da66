export {
  type Desktop,
  type DesktopOptions,
  hasDisplay,
  ownScreen,
  type ScreenVariables,
  startDesktop,
} from './start-desktop';
export type { DesktopWindow, EventSink, Growth, WindowOptions } from './types';
