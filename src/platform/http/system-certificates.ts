import { existsSync, readFileSync } from 'node:fs';
import type { SecureContext, SecureContextOptions } from 'node:tls';

import { tryTo } from '../../shared/values';

/** Where Linux keeps all certificates that it trusts in one file: Debian and its relatives, then Fedora and its own. */
const BUNDLES = ['/etc/ssl/certs/ca-certificates.crt', '/etc/pki/tls/certs/ca-bundle.crt'];

export const findSystemCertificates = (): string | undefined =>
  process.platform === 'linux' ? BUNDLES.find((path) => existsSync(path)) : undefined;

/** From Node 22.15 on. */
type ReadCertificates = (kind: 'default' | 'system') => string[];

/**
 * Lets the secure connections of this process also trust the certificates of the system. Node's own list lacks that of a
 * company whose proxy signs all connections. They are read with the first connection, because it takes 40 ms: for the
 * variable NODE_EXTRA_CA_CERTS, Node would do so at its start.
 */
export async function trustSystemCertificates(): Promise<void> {
  if (process.env.NODE_EXTRA_CA_CERTS) return; // somebody has decided
  const { default: tls } = await import('node:tls'); // lazy import: it would slow down the start of the program
  const { getCACertificates: read } = tls as { getCACertificates?: ReadCertificates };
  const readAll = () =>
    read
      ? [...new Set([...read('default'), ...read('system')])]
      : [...tls.rootCertificates, readFileSync(findSystemCertificates() ?? '', 'utf8')];
  const create = tls.createSecureContext;
  let shared: SecureContext | undefined;
  tls.createSecureContext = (options = {}) => {
    if (hasOwnCertificates(options)) return create(options);
    return (shared ??= tryTo(() => create({ ca: readAll() })) ?? create());
  };
}

const hasOwnCertificates = ({ ca, cert, key, pfx }: SecureContextOptions): boolean =>
  [ca, cert, key, pfx].some((option) => option !== undefined);
