/**
 * Whether what was meant for one address may also go to the other: both belong to one owner, as "api.example.co.uk" and
 * "reader.example.co.uk" do, and the way is no less private.
 */
export async function mayShareSecrets(from: URL, to: URL): Promise<boolean> {
  if (from.protocol === 'https:' && to.protocol !== 'https:') return false;
  if (from.hostname === to.hostname) return true;
  const { getDomain } = await import('tldts'); // only now: it brings a long list of names
  // On "github.io" and its like every name belongs to somebody else.
  const [own, other] = [from, to].map(({ hostname }) => getDomain(hostname, { allowPrivateDomains: true }));
  return own !== null && own === other;
}
