/*
 * Plays the server side of a chat service on one loopback port, over HTTP and a hand-written
 * WebSocket. A client asks for the address of the long connection, upgrades there and then
 * receives what say writes, while its own requests go to answer. All requests land in calls, from
 * which sent and reactions are computed when asked. The switches for refusals and silence change
 * variables that later requests and pings read.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { text } from 'node:stream/consumers';

import { parseRecord } from '../../src/shared/values';

/** Largest request by type of the message, in bytes. */
const MAX_BYTES: Record<string, number> = { interactive: 30_000, text: 150_000 };

/**
 * A fake Feishu on this machine: the REST interface, and the long connection that delivers messages.
 *
 *   const feishu = await startFeishuService();
 *   feishu.say('Hello', { chat_type: 'group' });
 *   feishu.refuse('interactive'); // the next message of this type
 *   feishu.sent(); // the texts and cards that the bot has sent
 *   feishu.refuseToken(); // the one that the bot has got
 *   feishu.hangUp(); // drops the long connection
 *   feishu.fallSilent(); // keeps the connection open, but answers no ping on it
 */
export async function startFeishuService() {
  const credentials = { appId: 'cli_0123456789abcdef', appSecret: 'secret-of-the-feishu-app' };
  const calls: { path: string; body: Record<string, unknown> }[] = [];
  const refusedTypes: string[] = [];
  // Number of the one valid token. Raising it from 1 to 2 makes t-1 invalid until the client
  // fetches t-2.
  let tokens = 1;
  // Only the latest connection is kept; events go to that one.
  let connection: Socket | undefined;
  let isDead = false;
  let acknowledged = 0;
  let messages = 0;

  // The order matters: the first two paths are served before the token check, since a client has
  // no token yet when it calls them.
  function answer(path: string, body: Record<string, unknown>, authorization = ''): object {
    if (path === '/callback/ws/endpoint') {
      if (body.AppSecret !== credentials.appSecret)
        return { code: 10_014, msg: 'app secret invalid', data: {} };
      const ClientConfig = { PingInterval: 15, ReconnectCount: -1, ReconnectInterval: 1, ReconnectNonce: 0 };
      const URL = `ws://127.0.0.1:${port()}/ws?device_id=1&service_id=1`;
      return { code: 0, data: { URL, ClientConfig } };
    }
    if (path.endsWith('/tenant_access_token/internal')) {
      return { code: 0, tenant_access_token: `t-${tokens}`, expire: 7200 };
    }
    if (authorization !== `Bearer t-${tokens}`) {
      return {
        code: 99_991_663,
        msg: 'Invalid access token for authorization. Please make a request with token attached.',
      };
    }
    if (path.endsWith('/bot/v3/info')) return { code: 0, bot: { open_id: 'ou_bot' } };
    const refused = refusedTypes.indexOf(String(body.msg_type));
    // The splice uses the refusal up, so one call of refuse stops one message; two calls for the
    // same type stop two.
    if (refused >= 0) return { code: 230_025, msg: `refused ${refusedTypes.splice(refused, 1).join()}` };
    // Counts bytes of the whole body, not characters: an interactive message of 30,000 bytes
    // passes, one of 30,001 is refused. Types without an entry have no limit.
    if (Buffer.byteLength(JSON.stringify(body)) > (MAX_BYTES[String(body.msg_type)] ?? Infinity))
      return { code: 230_025, msg: 'The length of the message content reaches its limit.' };
    return { code: 0, data: { reaction_id: `reaction-${calls.length}` } };
  }

  const server = createServer((request, response) => {
    const reply = async () => {
      const path = request.url ?? '';
      const body = parseRecord(await text(request)) ?? {};
      // Recorded before it is answered, so refused requests are in the list too.
      calls.push({ path, body });
      const result = answer(path, body, request.headers.authorization);
      // Failures under /open-apis/ also get status 400; a wrong app secret is reported with status
      // 200 and a code in the body.
      response.statusCode =
        'code' in result && path.startsWith('/open-apis/') && result.code !== 0 ? 400 : 200;
      response.setHeader('Content-Type', 'application/json');
      response.end(JSON.stringify(result));
    };
    reply().catch(() => response.destroy());
  });
  server.on('upgrade', (request: IncomingMessage, socket: Socket) => {
    connection = socket;
    isDead = false;
    // The WebSocket handshake: the client's key plus this fixed text from the standard, hashed
    // with SHA-1. Clients reject the connection if the result differs.
    const key = `${request.headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`;
    const accept = createHash('sha1').update(key).digest('base64');
    socket.write(
      `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
    );
    // A chunk may end inside a frame or carry several, so the unread remainder is kept for the
    // next one.
    let rest = Buffer.alloc(0);
    // Without an error listener, a reset connection would crash the process.
    socket.on('error', () => {}).on('end', () => socket.end());
    socket.on('data', (bytes) => {
      rest = Buffer.concat([rest, bytes]);
      for (let frame = readFrame(rest); frame; frame = readFrame(rest)) {
        rest = rest.subarray(frame.end);
        // Strings lie unencoded in protocol-buffer bytes, so a plain search finds them without
        // parsing the frame.
        if (frame.content.includes('"code":200')) acknowledged += 1;
        if (frame.content.includes('ping') && !isDead) socket.write(webSocketFrame(longFrame(0, 'pong')));
      }
    });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // A function, because the port is known only once the server listens.
  const port = () => (server.address() as AddressInfo).port;

  return {
    address: `http://127.0.0.1:${port()}`,
    credentials,
    calls,
    isConnected: () => connection !== undefined && !connection.destroyed,
    /** How many events the bot has acknowledged. */
    acknowledged: () => acknowledged,
    // Fields in message override the defaults, including content. Without a connection the event
    // is dropped, though its number is used up.
    say(typed: string, message: object = {}, openId = 'ou_ada'): void {
      const event = {
        sender: { sender_id: { open_id: openId } },
        message: {
          message_id: `om_${++messages}`,
          chat_id: 'oc_1',
          chat_type: 'p2p',
          content: JSON.stringify({ text: typed }),
          ...message,
        },
      };
      const header = { event_type: 'im.message.receive_v1' };
      const content = JSON.stringify({ schema: '2.0', header, event });
      connection?.write(webSocketFrame(longFrame(1, 'event', content)));
    },
    refuseToken: () => void (tokens += 1),
    refuse: (messageType: string) => void refusedTypes.push(messageType),
    sent: () =>
      calls
        .filter(({ path }) => path.includes('/messages?'))
        .map(({ body }) => {
          // The content is JSON inside JSON and has to be parsed a second time. For a card, only
          // its first element is shown.
          const content = parseRecord(String(body.content)) as {
            text?: string;
            elements?: { text: { content: string } }[];
          };
          return content.text ?? `card: ${content.elements?.[0]?.text.content}`;
        }),
    reactions: () =>
      calls
        .filter(({ path }) => path.includes('/reactions'))
        .map(
          ({ body }) => (body.reaction_type as { emoji_type: string } | undefined)?.emoji_type ?? 'removed',
        ),
    // The server keeps listening, so the client can connect again.
    hangUp: () => connection?.destroy(),
    // Lasts until the next upgrade; events are still delivered meanwhile.
    fallSilent: () => void (isDead = true),
    async close(): Promise<void> {
      // closeAllConnections leaves upgraded sockets alone, so this one is destroyed separately.
      connection?.destroy();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** A protocol-buffer frame of the long connection. Method 1 delivers events, method 0 answers pings. */
function longFrame(method: 0 | 1, type: string, payload?: string): Buffer {
  const headers = { type, message_id: 'm', sum: '1', seq: '0', trace_id: 't' };
  // Fields 1 to 4 are plain numbers, tag then value. Method 1 gives the bytes 8 0 16 0 24 0 32 1.
  const numbers = [1, 2, 3, 4].flatMap((field) => [field << 3, field === 4 ? method : 0]);
  // Each header is a nested message in field 5, with its key in field 1 and its value in field 2.
  const fields = Object.entries(headers).map((pair) =>
    bytesField(5, Buffer.concat(pair.map((part, index) => bytesField(index + 1, Buffer.from(part))))),
  );
  const content = payload === undefined ? [] : [bytesField(8, Buffer.from(payload))];
  return Buffer.concat([Buffer.from(numbers), ...fields, ...content]);
}

/**
 * The 2 marks content preceded by its length; field 5 gets the tag 42, field 8 the tag 66.
 */
const bytesField = (field: number, content: Buffer): Buffer =>
  Buffer.concat([Buffer.from([(field << 3) | 2, ...varint(content.length)]), content]);

/**
 * Seven bits per byte, lowest first, with the top bit set while more follow: 300 becomes 172, 2.
 */
const varint = (value: number): number[] =>
  value < 128 ? [value] : [(value & 127) | 128, ...varint(value >> 7)];

/**
 * One final binary frame, unmasked as servers must send it. The 126 announces a two-byte length,
 * used for short content too: 300 is written as 1, 44. Content must stay below 65,536 bytes.
 */
function webSocketFrame(content: Buffer): Buffer {
  const head = Buffer.from([0x82, 126, content.length >> 8, content.length & 255]);
  return Buffer.concat([head, content]);
}

/** The first frame from a client, whose content is masked; undefined until it has arrived whole. */
function readFrame(bytes: Buffer): { content: string; end: number } | undefined {
  // The remainder by 128 drops the mask bit. A second byte of 133 means 5 bytes of content, which
  // start after 2 bytes of header and 4 of mask, so the frame ends at 11.
  const isLong = (bytes[1] ?? 0) % 128 === 126;
  const start = isLong ? 8 : 6;
  if (bytes.length < start) return undefined;
  const end = start + (isLong ? bytes.readUInt16BE(2) : (bytes[1] ?? 0) % 128);
  if (bytes.length < end) return undefined;
  const mask = bytes.subarray(start - 4, start);
  // The four mask bytes repeat over the content; latin1 then turns each byte into one character,
  // whatever its value.
  const content = bytes.subarray(start, end).map((byte, index) => byte ^ (mask[index % 4] ?? 0));
  return { content: Buffer.from(content).toString('latin1'), end };
}
