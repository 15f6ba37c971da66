/*
 * Drives McpClient from connect to disconnect against real child processes and local HTTP servers,
 * and looks at its status, tools, answers and log. Clients come from one helper that also
 * registers them, so that the hook at the end can close what a failed test leaves open. Process
 * ids tell whether a server was started, replaced or ended, and files in temporary folders tell
 * which calls have reached it. Many tests run at the same time and write to one log, so an
 * assertion about the log looks for a text and not for a position.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterAll, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { playServer } from '../../../tests/support/played-server';
import { appFolders } from '../app-folders';
import { McpClient } from './mcp-client';
import { normalizeServerConfig } from './mcp-config';
import type { McpServerConfig, McpTransport } from './types';

const SERVER = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));
/**
 * Given to servers as an environment variable, a header or a part of the address. The test of
 * redaction searches the whole log for it, so it must stay a text that nothing else would write.
 */
const SECRET = 'geheim-0123456789';

const started: McpClient[] = [];
const httpServers: ChildProcess[] = [];
// Clients go first, while their HTTP servers can still answer the closing of a session. A second
// disconnect of a client does no harm, because there is no connection left to close.
afterAll(async () => {
  await Promise.all(started.map((client) => client.disconnect()));
  for (const server of httpServers) server.kill();
});

/**
 * Normalizing fills in the time limits of 30 s and 120 s unless a test sets its own. The space in
 * the name shows up as "_" in tool names.
 */
function clientFor(config: Partial<McpServerConfig>): McpClient {
  const client = new McpClient(normalizeServerConfig({ name: 'my sample', ...config }));
  started.push(client);
  return client;
}

/** A launcher script that stays the parent process of the server, as package managers do. */
const LAUNCHED = ['-c', '"$0" "$@"; true', process.execPath, SERVER, 'stdio'];

const readLog = () => readFileSync(join(appFolders().logs, 'main.log'), 'utf8');

/**
 * Signal 0 delivers nothing and only checks that the process exists; `kill` throws if it does not.
 */
const isAlive = (pid: number): boolean => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

/**
 * This is an ordinary tool call, so it also starts a server again that has ended. After
 * `disconnect` it rejects.
 */
async function pidOf(client: McpClient): Promise<number> {
  const { content } = await client.callTool('look_around', {});
  return JSON.parse(content).pid;
}

/**
 * The server prints its address once it listens, so the first output serves both as the signal to
 * go on and as the result. `manner` selects a special behaviour of the sample server.
 */
async function startHttpServer(transport: McpTransport, manner = ''): Promise<string> {
  const server = spawn(process.execPath, [SERVER, transport, manner]);
  httpServers.push(server);
  const [address] = await once(server.stdout, 'data');
  return String(address).trim();
}

test.concurrent.each([['stdio'], ['sse'], ['http']] as const)(
  'a server is reached over %s',
  async (transport) => {
    // The secret takes the way that the transport offers, the environment or a header.
    // `look_around` has to give it back below, which proves that it has arrived.
    const client = clientFor(
      transport === 'stdio'
        ? { command: process.execPath, args: [SERVER, 'stdio'], env: { SECRET } }
        : { transport, url: await startHttpServer(transport), headers: { 'X-Secret': SECRET } },
    );
    await client.connect();
    expect(client.status).toBe('connected');
    const [greet, look] = client.tools;
    expect(greet).toEqual({
      name: 'mcp__my_sample__greet_person',
      originalName: 'greet.person',
      serverName: 'my sample',
      description: 'Greets a person by name.',
      inputSchema: { type: 'object', properties: { name: { type: 'string' } }, required: ['name'] },
      enabled: true,
    });
    expect(look?.inputSchema).toEqual({ type: 'object', properties: {} });

    // Turns an answer into the pair of content and `isError`, in the order in which the client
    // builds the object.
    const call = async (name: string, args = {}) => Object.values(await client.callTool(name, args));
    expect(await call('greet.person', { name: 'Ada' })).toEqual(['Hello,\nAda', false]);
    expect(await call('draw')).toEqual(['[image/png, 1 KB]', false]);
    expect(await call('fail')).toEqual(['The disk is full.', true]);
    expect((await call('look_around'))[0]).toContain(SECRET);

    await client.disconnect();
    expect([client.status, client.tools]).toEqual(['disconnected', []]);
    // A client that was disconnected on purpose is not callable, so the call rejects and does not
    // start the server again as it would after an error.
    await expect(call('fail')).rejects.toThrow('MCP server "my sample" is not connected');
  },
);

// A 404 is enough for the client to see a lost session, while a 400 counts only if its text speaks
// of a session.
test.concurrent.each(['404', '400'])(
  'a server that has forgotten the session and answers %s gets a new one, and the calls again',
  async (status) => {
    const client = clientFor({ transport: 'http', url: await startHttpServer('http', status) });
    await client.connect();
    await client.callTool('forget', {});
    await new Promise((resolve) => setTimeout(resolve, 200));
    const greet = (name: string) => client.callTool('greet.person', { name });
    // Both calls run into the lost session. They share one renewal, and each is then repeated
    // once; a second failure would be thrown.
    expect(await Promise.all(['Ada', 'Grace'].map(greet))).toMatchObject([
      { content: 'Hello,\nAda' },
      { content: 'Hello,\nGrace' },
    ]);
    expect(client.status).toBe('connected');
  },
);

test.concurrent('tools have different names, and an answer that names a file tells the folder of the server', async () => {
  const cwd = mkdtempSync(join(tmpdir(), 'browser-'));
  const client = clientFor({ command: process.execPath, args: [SERVER, 'stdio', 'writing'], cwd });
  await client.connect();
  // Keeps only the names made of underscores after the prefix. Two tools with names of two Chinese
  // characters both become "mcp__my_sample__" plus "__", so the second one gets "_2".
  const names = client.tools
    .map(({ name }) => name)
    .filter((name) => name.endsWith('__') || /_\d$/.test(name));
  expect(names).toEqual(['mcp__my_sample____', 'mcp__my_sample_____2']);
  // "page.png" in the answer looks like a file name, which is why the folder is added.
  const { content } = await client.callTool('截图', { path: 'page.png' });
  expect(content).toBe(`Saved to [page.png](./page.png)\n\n[Relative paths begin in ${cwd}]`);
  const path = join(cwd, 'tea.txt');
  // "Written." has no letters after its dot, so it does not count as a file name and the answer
  // stays as it is.
  expect(await client.callTool('write', { path, content: '' })).toMatchObject({ content: 'Written.' });
});

test.concurrent('an answer without measure fails its call only', async () => {
  const client = clientFor({ command: process.execPath, args: [SERVER, 'stdio', 'talkative'] });
  await client.connect();
  await expect(client.callTool('talk', {})).rejects.toThrow('longer than 10 MB. Ask it for less.');
  // A tool that fails by itself resolves with `isError`, so this answer shows that the server can
  // be reached after the rejected call.
  expect(await client.callTool('fail', {})).toMatchObject({ isError: true });
});

test.concurrent('a call ends at its time limit, and the server goes on to serve', async () => {
  // The message gives whole seconds, rounded down: 1500 ms is told as 1s, and the 900 ms of the
  // next test as 0s.
  const client = clientFor({ command: process.execPath, args: [SERVER, 'stdio'], toolTimeout: 1500 });
  await client.connect();
  await expect(client.callTool('wait', {})).rejects.toThrow('Tool "wait" timed out after 1s');
  expect(await client.callTool('fail', {})).toMatchObject({ isError: true });
});

test.concurrent.each([
  ['is silent', '/bin/sleep', ['60'], 'MCP server "my sample" startup timed out after 0s'],
  [
    'ends at once',
    '/bin/sh',
    ['-c', 'exit 3'],
    'The server has ended by itself (code 3). Run its command in a terminal to see why.',
  ],
  [
    'is not installed',
    'no-such-server',
    [],
    'The command "no-such-server" was not found. Install it, or enter its full path.',
  ],
])('a server that %s is in error, and the log tells why', async (_, command, args, reason) => {
  const client = clientFor({ command, args, startupTimeout: 900 });
  // `connect` resolves on failure too, so the outcome has to be read from the status. If the
  // process has ended, the reason it left behind goes before the error that was thrown.
  await client.connect();
  expect([client.status, client.tools]).toEqual(['error', []]);
  expect(readLog()).toContain(`[MCP] Failed to connect server "my sample": ${reason}\n`);
});

test.concurrent('a server that has broken down keeps its tools, and the next calls start it again, once', async () => {
  const client = clientFor({ command: process.execPath, args: [SERVER, 'stdio'] });
  await client.connect();
  const pid = await pidOf(client);
  // A closed connection is not a lost session, so this call is not repeated: the server may
  // already have acted on it.
  await expect(client.callTool('break_down', {})).rejects.toThrow('Connection closed');
  expect([client.status, client.tools.length]).toEqual(['error', 6]);
  // Both calls find no open connection and wait for the same renewal. Equal process ids prove that
  // only one server was started.
  const [one, other] = await Promise.all([pidOf(client), pidOf(client)]);
  expect([client.status, one]).toEqual(['connected', other]);
  expect(one).not.toBe(pid);
});

test.concurrent('a call waits for a start no longer than its time limit, and is not sent afterwards', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'mcp-'));
  const starts = join(folder, 'starts');
  // `$0` is the file `starts`. The shell adds its process id there, waits for the file
  // "starts.open", removes it and becomes the server. One such file therefore lets one start pass,
  // and `exec` keeps the noted id valid for the server.
  const script = 'echo $$ >> "$0"; until [ -e "$0.open" ]; do sleep 0.1; done; rm "$0.open"; exec "$@"';
  const args = ['-c', script, starts, process.execPath, SERVER, 'stdio', 'writing'];
  const client = clientFor({ command: '/bin/sh', args, toolTimeout: 1500 });
  // Opens the gate in advance for the first start. The next start finds it closed and hangs until
  // the file is written again.
  writeFileSync(`${starts}.open`, '');
  await client.connect();
  process.kill(Number(readFileSync(starts, 'utf8')), 'SIGKILL');
  await vi.waitFor(() => expect(client.status).toBe('error'), 20_000);

  const write = (name: string, signal?: AbortSignal) =>
    client.callTool('write', { path: join(folder, name), content: '' }, signal);
  const stop = new AbortController();
  // The limit of 1500 ms for the call ends the waiting, although the start itself has 30 s and
  // goes on.
  const late = expect(write('late')).rejects.toThrow('MCP server "my sample" startup timed out after 1s');
  const stopped = expect(write('stopped', stop.signal)).rejects.toThrow('was stopped');
  stop.abort();
  await Promise.all([late, stopped]);
  // Lets the start go through that the two calls have given up on.
  writeFileSync(`${starts}.open`, '');
  await vi.waitFor(() => expect(client.status).toBe('connected'), 20_000);
  void write('next').catch(() => {}); // a busy machine may be late
  // The exact list proves that neither "late" nor "stopped" was sent after the connection had
  // opened, and that the gate file was used up.
  await vi.waitFor(() => expect(readdirSync(folder)).toEqual(['next', 'starts']), 20_000);
  // One line for the first start and one for the renewal; a third would mean that a call had begun
  // a start of its own.
  expect(readFileSync(starts, 'utf8').trim().split('\n')).toHaveLength(2);
});

test.concurrent('a server that does not exit by itself is killed, and its launcher too', async () => {
  const client = clientFor({ command: '/bin/sh', args: [...LAUNCHED, 'stubborn'] });
  await client.connect();
  const pid = await pidOf(client);
  await client.disconnect();
  await vi.waitFor(() => expect(isAlive(pid)).toBe(false), 10_000); // a zombie until its parent has reaped it
});

test.concurrent('a connection that is aborted while it opens leaves no process behind', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'mcp-')), 'pid');
  const client = clientFor({ command: '/bin/sh', args: ['-c', 'echo $$ > "$0"; sleep 60', file] });
  const connecting = client.connect();
  // Waits for the newline as well, so that the id is complete. While the file does not exist,
  // reading throws and `waitFor` tries again.
  await vi.waitFor(() => expect(readFileSync(file, 'utf8')).toMatch(/\d\n/), 20_000);
  await Promise.all([client.disconnect(), connecting]);
  expect(client.status).toBe('disconnected');
  // Needs no waiting, because `disconnect` resolves only when the process has exited.
  expect(isAlive(Number(readFileSync(file, 'utf8')))).toBe(false);

  const early = client.connect(); // aborted before it has begun
  // `connect` is still importing the connection module here. It finds the signal aborted
  // afterwards and creates no connection.
  await Promise.all([client.disconnect(), early]);
  expect(client.status).toBe('disconnected');
});

test.concurrent('no server outlives a program that is killed', async () => {
  const module = await bundleForNode(join(import.meta.dirname, 'mcp-client.ts'));
  // The client runs in a program of its own, which can be killed without ending the tests. With
  // `-e` the first argument is `process.argv[1]`, here the bundle, and the rest becomes the
  // arguments of the shell.
  const script = `
    const { McpClient } = await import(process.argv[1]);
    const client = new McpClient({ name: 'x', transport: 'stdio', command: '/bin/sh', args: process.argv.slice(2) });
    await client.connect();
    console.log((await client.callTool('look_around', {})).content);`;
  const args = ['--input-type=module', '-e', script, module, ...LAUNCHED, 'stubborn'];
  const program = spawn(process.execPath, args);
  const [answer] = await once(program.stdout, 'data');
  const { pid } = JSON.parse(String(answer));
  // Without this check, a server that had never run would pass the last one.
  expect(isAlive(pid)).toBe(true);
  // SIGKILL cannot be caught, so the program gets no chance to clean up after itself.
  program.kill('SIGKILL');
  await vi.waitFor(() => expect(isAlive(pid)).toBe(false), 10_000);
});

test('secrets are redacted in the log and in errors, also when the server quotes them', async () => {
  const { address } = await playServer(({ headers }) => ({
    status: 401,
    body: `Bad request: ${JSON.stringify(headers)}`,
  }));
  // The first value has to be redacted in parts too: the server may quote the key without "Token",
  // so values are also split at white space.
  const refused: Partial<McpServerConfig>[] = [
    { url: address, headers: { Authorization: `Token ${SECRET}` } },
    { url: address, headers: { 'X-Key': `${SECRET}…` } }, // invalid in a header
    { url: address.replace('//', `//me:${SECRET}@`) },
  ];
  for (const transport of ['http', 'sse'] as const) {
    for (const config of refused) {
      const client = clientFor({ transport, ...config });
      await client.connect();
      expect(client.status).toBe('error');
    }
  }
  // Proves that the quoted answer got into the log; otherwise the next line could pass for want of
  // any text.
  expect(readLog()).toContain('Bad request');
  expect(readLog()).not.toContain(SECRET);
});

const NO_SERVER = 'There is no MCP server at this address. Check it, and the kind of connection.';

// The reason comes from the most telling part of the answer: the description of an OAuth error,
// the message of a JSON-RPC error or the title of a page. A title that begins with the status does
// not repeat it, so the result is "HTTP 502 Bad Gateway".
test.each([
  [
    { status: 401, body: '{"error":"invalid_token","error_description":"Missing access token"}' },
    'HTTP 401: Missing access token',
  ],
  [
    {
      status: 403,
      body: '{"jsonrpc":"2.0","error":{"code":-32000,"message":"Forbidden: Invalid API key"},"id":null}',
    },
    'HTTP 403: Forbidden: Invalid API key',
  ],
  [{ status: 404, type: 'text/html', body: '<title>Error</title><pre>Cannot POST /mcp</pre>' }, NO_SERVER],
  [
    { status: 502, type: 'text/html', body: '<html><head><title>502 Bad Gateway</title></head></html>' },
    'HTTP 502 Bad Gateway',
  ],
  [{ type: 'text/html', body: '<title>Welcome</title>' }, NO_SERVER],
])('the answer %j is told in plain words', async (answer, reason) => {
  const { address } = await playServer(answer);
  const client = clientFor({ transport: 'http', url: address });
  await client.connect();
  expect(client.reason).toBe(reason);
});

test('a redirect takes the key of a server to no other site', async () => {
  const other = await playServer({ status: 404 });
  // Both names lead to this computer, but a different host name already makes it another site.
  const { address } = await playServer({
    status: 307,
    headers: { location: other.address.replace('127.0.0.1', 'localhost') },
  });
  for (const transport of ['http', 'sse'] as const) {
    const client = clientFor({ transport, url: address, headers: { 'X-Key': SECRET } });
    await client.connect();
    expect(client.reason).toContain('Redirected to another site: localhost');
  }
  // The target was not even asked, so the header cannot have reached it.
  expect(other.requests).toEqual([]);
});
