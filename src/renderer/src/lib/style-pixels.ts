/**
 * Converts window pixels into CSS pixels. The page's zoom enlarges lengths in a style, but not mouse positions and the
 * rectangles of elements.
 */
export const toStylePixels = (windowPixels: number): number =>
  windowPixels / (document.documentElement.currentCSSZoom || 1);
