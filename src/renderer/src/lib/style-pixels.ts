/**
 * The mouse and the rectangles of elements are told in pixels of the window. A length in a style is magnified along with
 * the window, so it has to be shorter to reach as far.
 */
export const toStylePixels = (windowPixels: number): number =>
  windowPixels / (document.documentElement.currentCSSZoom || 1);
