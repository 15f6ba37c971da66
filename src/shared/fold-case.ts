/**
 * For comparisons of names and paths (case folding): "CAFÉ" means "Café", and macOS writes "é" in a file name as two
 * characters.
 */
export const foldCase = (text: string): string => text.normalize().toLowerCase();
