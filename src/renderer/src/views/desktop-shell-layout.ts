/** The frame beside the rail. It is the same for every view, so that nothing moves when another one is chosen. */
export const getDesktopContentFrameClassName = (): string =>
  'flex h-full min-w-0 flex-1 flex-col overflow-hidden';
