/** Shows enough of a key to recognise it. Of a short one that would be most of it. */
export const maskKey = (apiKey: string): string =>
  apiKey.length < 12 ? '...' : `${apiKey.slice(0, 4)}...${apiKey.slice(-4)}`;
