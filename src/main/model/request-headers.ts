/** Some endpoints list the programs that use them by this address. */
const SITE_ADDRESS = 'https://marigrove.example';

/** What every model call says about who asks. */
export const requestHeaders = (title: string): Record<string, string> => ({
  'HTTP-Referer': SITE_ADDRESS,
  'X-Title': title,
});
