import { readFile } from 'node:fs/promises';
import { type Socket, createConnection } from 'node:net';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';

/**
 * A connection to the X server of a Linux desktop (X11 protocol), for what no browser offers: the few requests that
 * `floating-window.ts` needs. Numbers are little-endian and texts are padded to four bytes.
 */
export interface XDisplay {
  root: number;
  /** Sends a request: its code, the second byte, and the rest in whole blocks of four bytes. */
  tell(code: number, detail: number, body: Buffer): void;
  /** Sends a request and waits for its reply; undefined when the server refuses it. */
  ask(code: number, detail: number, body: Buffer): Promise<Buffer | undefined>;
  close(): void;
}

const CONNECT_TIMEOUT_MS = 3_000;
const ERROR = 0;
const REPLY = 1;
const MESSAGE_BYTES = 32;

export const uint32 = (...values: number[]): Buffer => Buffer.from(Uint32Array.from(values).buffer);
export const uint16 = (...values: number[]): Buffer => Buffer.from(Uint16Array.from(values).buffer);
export const padded = (bytes: Buffer): Buffer => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]);

/** Undefined where there is no such server, or where it refuses us. */
export async function connectXDisplay(display = process.env.DISPLAY): Promise<XDisplay | undefined> {
  const address = /^(?:unix)?([^/]*):(\d+)/.exec(display ?? '');
  if (!address) return undefined;
  const [, host, number = ''] = address;
  const socket = createConnection(
    host ? { host, port: 6000 + Number(number) } : { path: `/tmp/.X11-unix/X${number}` },
  );
  socket.setTimeout(CONNECT_TIMEOUT_MS, () => socket.destroy());
  socket.on('error', () => {}); // "close" follows
  const cookie = await readCookie(number);
  const name = Buffer.from(cookie ? 'MIT-MAGIC-COOKIE-1' : '');
  const version = uint16(0x6c, 11, 0, name.length, cookie?.length ?? 0, 0);
  socket.write(Buffer.concat([version, padded(name), padded(cookie ?? Buffer.alloc(0))]));
  return new Promise((resolve) => {
    socket.once('close', () => resolve(undefined));
    readMessages(socket, (root, replies) => resolve(openDisplay(socket, root, replies)));
  });
}

type Replies = Map<number, (reply: Buffer | undefined) => void>;

function openDisplay(socket: Socket, root: number, replies: Replies): XDisplay {
  let sent = 0;
  socket.setTimeout(0);
  socket.unref();
  socket.once('close', () => {
    for (const settle of replies.values()) settle(undefined);
    replies.clear();
  });
  const tell = (code: number, detail: number, body: Buffer) => {
    sent = (sent + 1) & 0xffff;
    if (!socket.writable) return false;
    const head = Buffer.from([code, detail, 0, 0]);
    head.writeUInt16LE(1 + body.length / 4, 2);
    return socket.write(Buffer.concat([head, body])) || true;
  };
  return {
    root,
    tell,
    ask: (code, detail, body) =>
      new Promise((resolve) => {
        if (tell(code, detail, body)) replies.set(sent, resolve);
        else resolve(undefined);
      }),
    close: () => socket.destroy(),
  };
}

/** Cuts what arrives into messages: first the greeting, which names the root window, then replies and errors. */
function readMessages(socket: Socket, onGreeting: (root: number, replies: Replies) => void): void {
  const replies: Replies = new Map();
  let received = Buffer.alloc(0);
  let isGreeted = false;
  const readGreeting = () => {
    const length = received.length < 8 ? Infinity : 8 + 4 * received.readUInt16LE(6);
    if (received.length < length) return false;
    if (received[0] !== 1) return void socket.destroy(); // refused
    const vendorLength = received.readUInt16LE(24);
    const formats = received.readUInt8(29);
    const root = received.readUInt32LE(40 + vendorLength + (-vendorLength & 3) + 8 * formats);
    received = received.subarray(length);
    isGreeted = true;
    onGreeting(root, replies);
    return true;
  };
  const readMessage = () => {
    if (received.length < MESSAGE_BYTES) return false;
    const kind = received[0];
    const length = MESSAGE_BYTES + (kind === REPLY ? 4 * received.readUInt32LE(4) : 0);
    if (received.length < length) return false;
    const sequence = received.readUInt16LE(2);
    if (kind === REPLY || kind === ERROR) {
      replies.get(sequence)?.(kind === REPLY ? received.subarray(0, length) : undefined);
      replies.delete(sequence);
    }
    received = received.subarray(length);
    return true;
  };
  socket.on('data', (data: Buffer) => {
    received = Buffer.concat([received, data]);
    while (isGreeted ? readMessage() : readGreeting());
  });
}

/** The server lets in whoever knows its cookie, which stands in a file that only the person can read. */
async function readCookie(display: string): Promise<Buffer | undefined> {
  const file = await readFile(process.env.XAUTHORITY || join(homedir(), '.Xauthority')).catch(
    () => undefined,
  );
  if (!file) return undefined;
  const cookies: { host: string; data: Buffer }[] = [];
  for (let at = 0; at < file.length;) {
    at += 2; // the kind of address
    const [host, number, name, data] = Array.from({ length: 4 }, () => {
      const length = at + 2 <= file.length ? file.readUInt16BE(at) : 0;
      at += 2 + length;
      return file.subarray(at - length, at);
    }) as [Buffer, Buffer, Buffer, Buffer];
    const isForDisplay = ['', display].includes(String(number)) && String(name) === 'MIT-MAGIC-COOKIE-1';
    if (isForDisplay) cookies.push({ host: String(host), data });
  }
  return (cookies.find(({ host }) => host === hostname()) ?? cookies[0])?.data;
}
