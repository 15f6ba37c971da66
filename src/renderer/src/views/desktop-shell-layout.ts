/** The class names of the frame beside the rail: the same for every view, so that nothing moves on a change of view. */
export const getDesktopContentFrameClassName = (): string =>
  'flex h-full min-w-0 flex-1 flex-col overflow-hidden';
