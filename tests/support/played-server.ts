/*
 * Serves HTTP on a free local port until the test ends. Each request is read to its end, recorded
 * and only then answered, so an answer function sees the whole body.
 */
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';

import { onTestFinished } from 'vitest';

export interface PlayedAnswer {
  status?: number;
  type?: string;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

export interface SeenRequest {
  method?: string;
  url?: string;
  headers: IncomingMessage['headers'];
  body: string;
}

/** A fake HTTP server for one test. Gives every request the same answer or one of its own, and records the requests. */
export async function playServer(
  answer: PlayedAnswer | ((request: SeenRequest) => PlayedAnswer | Promise<PlayedAnswer>) = {},
) {
  const requests: SeenRequest[] = [];
  const server = createServer((request, response) => {
    let text = '';
    request.on('data', (chunk) => (text += chunk));
    const respond = async () => {
      const { method, url, headers } = request;
      const seen = { method, url, headers, body: text };
      // Recorded before the answer is worked out, so a request is listed even while its answer is
      // pending.
      requests.push(seen);
      const given = typeof answer === 'function' ? await answer(seen) : answer;
      const { status = 200, type = 'application/json', body = '' } = given;
      // An empty type leaves out the Content-Type header, and the given headers come last, so they
      // can replace it.
      response.writeHead(status, { ...(type && { 'Content-Type': type }), ...given.headers }).end(body);
    };
    request.on('end', () => void respond());
  });
  // Port 0 lets the system pick a free port, so servers running side by side do not collide; the
  // port is known only once listening has begun.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const close = () => {
    // Kept-alive connections would hold the server open, so they are cut, along with answers still
    // under way.
    server.closeAllConnections();
    server.close();
  };
  onTestFinished(close);
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests, close };
}
