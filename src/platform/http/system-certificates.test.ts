import { once } from 'node:events';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import tls from 'node:tls';

import { expect, onTestFinished, test, vi } from 'vitest';

import { OWN_CERTIFICATE } from '../../../tests/support/own-certificate';
import { trustSystemCertificates } from './system-certificates';

vi.mock('node:fs', async (original) => {
  const { OWN_CERTIFICATE: own } = await import('../../../tests/support/own-certificate');
  return { ...(await original<object>()), existsSync: () => true, readFileSync: () => own.cert };
});

const readsFile = process.platform === 'linux' && !('getCACertificates' in tls);

test.runIf(readsFile)('a certificate that only the system trusts is trusted', async () => {
  vi.stubEnv('NODE_EXTRA_CA_CERTS', undefined);
  const server = createServer(OWN_CERTIFICATE, (_, response) => response.end());
  onTestFinished(() => void server.close());
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const open = async () => {
    const socket = tls.connect({ port, host: '127.0.0.1', servername: 'login.test' });
    await once(socket, 'secureConnect').finally(() => socket.destroy());
  };

  await expect(open()).rejects.toThrow('self-signed certificate');
  await trustSystemCertificates();
  await open();
});
