const PICTURE = /\.(?:png|apng|jpe?g|jfif|gif|webp|avif|svg|bmp|ico)$/i;

/**
 * Whether a file is an image that the window can show, by its extension. Nothing else may be read as one: a video would
 * hold up the whole program.
 */
export const isPictureFile = (path: string): boolean => PICTURE.test(path.trim());
