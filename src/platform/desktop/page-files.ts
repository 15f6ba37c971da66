import { readFile } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

import type { DevtoolsSession } from './devtools-pipe';

export interface PausedRequest {
  requestId: string;
  request: { url: string };
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
};

/**
 * The Content Security Policy (CSP) of our pages. Scripts come from the program's own files only, so nothing that a
 * note, a model or a web page wrote ever runs beside the bridge. Images may come from the web, since notes contain
 * them, and frames show web pages. The sandbox lacks `allow-popups` on purpose, so that no page or frame opens a
 * window.
 */
const POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https: http:",
  "media-src 'self' data: blob: https: http:",
  "font-src 'self' data:",
  "connect-src 'self' data: blob:",
  "worker-src 'self' blob:",
  'frame-src http: https:',
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
  'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads',
].join('; ');

/** Serves a request to the page's own origin from the files of a folder. */
export async function answerFromFiles(
  session: DevtoolsSession,
  folder: string,
  { requestId, request }: PausedRequest,
): Promise<void> {
  const path = new URL(request.url).pathname;
  const file = join(folder, path === '/' ? 'index.html' : path);
  const body = file.startsWith(folder + sep) ? await readFile(file).catch(() => undefined) : undefined;
  const responseHeaders = [
    { name: 'content-type', value: TYPES[extname(file)] ?? 'application/octet-stream' },
    { name: 'content-security-policy', value: POLICY },
  ];
  session.tell('Fetch.fulfillRequest', {
    requestId,
    responseCode: body ? 200 : 404,
    responseHeaders,
    body: body?.toString('base64') ?? '',
  });
}
