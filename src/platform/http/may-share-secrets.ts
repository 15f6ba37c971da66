/**
 * Whether credentials for one URL may also be sent to another: both must belong to the same registrable domain, as
 * "api.example.co.uk" and "reader.example.co.uk" do, and https must not be downgraded to http.
 */
export async function mayShareSecrets(from: URL, to: URL): Promise<boolean> {
  if (from.protocol === 'https:' && to.protocol !== 'https:') return false;
  if (from.hostname === to.hostname) return true;
  const { getDomain } = await import('tldts'); // lazy import: it contains a long list of domains
  // allowPrivateDomains: every subdomain of "github.io" and similar hosts belongs to somebody else.
  const [own, other] = [from, to].map(({ hostname }) => getDomain(hostname, { allowPrivateDomains: true }));
  return own !== null && own === other;
}
