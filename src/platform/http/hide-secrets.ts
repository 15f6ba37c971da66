/** Short values, such as a port or a model's version, would be found in innocent words as well. */
const SHORTEST_SECRET = 8;

/** Servers like to quote the key that they refuse, and some repeat a whole request. */
export const hideSecrets = (text: string, secrets: string[]): string =>
  secrets
    .flatMap((secret) => [secret, encodeURIComponent(secret)])
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    .reduce((rest, secret) => rest.replaceAll(secret, '[REDACTED]'), text);
