/**
 * Converts a height to the bumpScale of the 3D library, which is in device pixels. One unit of the scene is about 72
 * CSS pixels.
 */
export const reliefOf = (height: number, pixelRatio: number) => height * 72 * pixelRatio;
