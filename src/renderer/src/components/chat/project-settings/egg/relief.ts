/** The library measures a relief in pixels of the picture. A unit of the scene fills about 72 of the page's. */
export const reliefOf = (height: number, pixelRatio: number) => height * 72 * pixelRatio;
