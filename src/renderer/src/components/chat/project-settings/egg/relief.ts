/** The library measures a relief in pixels of the picture, of which a unit of the scene fills about 72. */
export const reliefOf = (height: number) => height * 72;
