/** Shorter values, such as a port or a model's version, also occur in ordinary text. */
const SHORTEST_SECRET = 8;

/** Redacts secrets in an error text: servers often quote the key that they reject, and some repeat a whole request. */
export const hideSecrets = (text: string, secrets: string[]): string =>
  secrets
    .flatMap((secret) => [secret, encodeURIComponent(secret)])
    .filter((secret) => secret.length >= SHORTEST_SECRET)
    .reduce((rest, secret) => rest.replaceAll(secret, '[REDACTED]'), text);
