import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';

import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';

import { fetchWithoutTimeout } from './fetch-without-timeout';

vi.mock(import('node:os'), async (original) => {
  const os = await original();
  return { ...os, networkInterfaces: vi.fn(os.networkInterfaces) };
});

// Loaded by the first request, which may take longer than the time limit of this test.
beforeAll(async () => {
  await import('undici');
});

const joinOtherNetwork = () => {
  const vpn = {
    address: '10.8.0.2',
    cidr: null,
    netmask: '',
    mac: '',
    family: 'IPv4',
    internal: false,
  } as const;
  vi.mocked(networkInterfaces).mockReturnValue({ tun0: [vpn] });
};
const suspend = () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
};

test.each([
  ['the network has changed', joinOtherNetwork],
  ['the computer was suspended', suspend],
])(
  'after %s, no request waits on a connection from before, and what is under way still ends',
  async (_, change) => {
    const used = new Set<Socket>();
    const server = createServer(({ url, socket }, response) => {
      if (url === '/slow') setTimeout(() => response.end('slow'), 500);
      else if (!used.has(socket)) response.end('quick'); // the next request on it gets no answer
      used.add(socket);
    });
    onTestFinished(() => server.closeAllConnections());
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const { port } = server.address() as AddressInfo;
    const ask = async (path: string) => {
      const signal = AbortSignal.timeout(5000);
      return (await fetchWithoutTimeout(`http://127.0.0.1:${port}${path}`, { signal })).text();
    };

    const slow = ask('/slow');
    await expect.poll(() => used.size).toBe(1);
    expect(await ask('/')).toBe('quick');
    await wait(50); // until the connection is free for the next request
    change();
    expect([await ask('/'), await slow]).toEqual(['quick', 'slow']);
  },
);
