/** Referer, by which some endpoints identify the calling program. */
const SITE_ADDRESS = 'https://marigrove.example';

/** HTTP headers of every model request, which identify the program. */
export const requestHeaders = (title: string): Record<string, string> => ({
  'HTTP-Referer': SITE_ADDRESS,
  'X-Title': title,
});
