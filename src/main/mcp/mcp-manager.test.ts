/*
 * These tests drive one shared McpManager against real child processes, which run a support script
 * as a stdio server or as a remote one that prints its address. Each test starts the manager with
 * a configuration, then changes servers or calls tools, some of which make the server fail on
 * purpose. The results are compared as short state strings, read directly or collected by status
 * listeners. Stopping the manager after each test empties its servers and disabled tools, but a
 * listener stays until it is unsubscribed.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterEach, expect, onTestFinished, test, vi } from 'vitest';

import { normalizeServerConfig } from './mcp-config';
import { McpManager } from './mcp-manager';

const SERVER = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));

const manager = new McpManager();
afterEach(() => manager.stop());

/**
 * `more` is spread last, so it can replace a default: `broken` below gets another command but
 * keeps the arguments.
 */
const server = (name: string, enabled = true, more = {}) =>
  normalizeServerConfig({ name, enabled, command: process.execPath, args: [SERVER, 'stdio', name], ...more });

const states = () =>
  manager.getServerInfos().map(({ name, status, toolCount }) => `${name} ${status} ${toolCount}`);

test('servers are listed, added, restarted and removed', async () => {
  const heard: string[][] = [];
  const unsubscribe = manager.onStatusChange(() => heard.push(states()));
  // The manager swallows this error at every notification. Otherwise `start` would reject, because
  // it notifies the listeners before it resolves.
  manager.onStatusChange(() => {
    throw new Error('This one fails');
  });
  const broken = server('broken', true, { command: 'no-such-server' });
  await manager.start({ servers: [server('off', false), server('a'), broken], disabledTools: [] });
  expect(states()).toEqual(['a connected 6', 'broken error 0', 'off disconnected 0']);
  expect(manager.getServerInfos()[1]).toMatchObject({
    error: 'Connection failed',
    reason: 'The command "no-such-server" was not found. Install it, or enter its full path.',
  });

  // A restart deletes `a` from the map and inserts it again, so it moves behind `off`. The start
  // had listed the enabled servers before the disabled one.
  await manager.restartServer('a');
  await manager.addServer(server('b'));
  expect(states()).toEqual(['broken error 0', 'off disconnected 0', 'a connected 6', 'b connected 6']);
  await manager.removeServer('b');
  // One notification each for the start, the restart, the addition and the removal, sent after the
  // connections have settled. The rejected changes and the stop below send none.
  expect(heard).toHaveLength(4);
  expect(heard.at(-1)).toEqual(['broken error 0', 'off disconnected 0', 'a connected 6']);

  unsubscribe();
  await expect(manager.removeServer('b')).rejects.toThrow('MCP server "b" not found');
  await expect(manager.restartServer('b')).rejects.toThrow('MCP server "b" not found');
  await manager.stop();
  expect([states(), heard.length]).toEqual([[], 4]);
});

test('a tool is switched off and on, and calls find their server', async () => {
  // The server name itself contains `__`, so this could also be read as tool `b__draw` of server
  // `a`. The manager compares full names and never splits them.
  const off = 'mcp__a__b__draw';
  await manager.start({ servers: [server('a__b'), server('c')], disabledTools: [off] });
  const isOffered = () => manager.getEnabledTools().some(({ name }) => name === off);
  // Two servers with 6 tools each, plus the one boolean, make 13: a disabled tool stays in the
  // full list.
  expect([isOffered(), manager.getAllTools()].flat()).toHaveLength(13);
  expect(isOffered()).toBe(false);
  manager.toggleTool(off, true);
  expect([isOffered(), manager.getDisabledTools()]).toEqual([true, []]);
  manager.toggleTool(off, false);
  expect([isOffered(), manager.getDisabledTools()]).toEqual([false, [off]]);

  const call = (name: string, args = {}) => manager.callTool(name, args);
  expect(await call('mcp__a__b__greet_person', { name: 'Ada' })).toMatchObject({ content: 'Hello,\nAda' });
  await expect(call('bash')).rejects.toThrow('Invalid MCP tool name: bash');
  await expect(call('mcp__a__none')).rejects.toThrow('MCP tool "mcp__a__none" not found');
  await expect(manager.callTool('mcp__c__draw', {}, AbortSignal.abort())).rejects.toThrow('was stopped');
  const heard: string[][] = [];
  onTestFinished(manager.onStatusChange(() => heard.push(states())));
  await expect(call('mcp__c__break_down')).rejects.toThrow();
  expect(await call('mcp__c__draw')).toMatchObject({ isError: false });
  // The dead server keeps its 6 tools, so that the next call still finds it by tool name and can
  // start it again.
  expect(heard.map(([, state]) => state)).toEqual(['c error 6', 'c connecting 6', 'c connected 6']);

  // `start` replaces the disabled set before it queues its work, so the toggle below already
  // changes the new set and is not undone.
  const restarted = manager.start({ servers: [], disabledTools: [off] });
  manager.toggleTool(off, true); // while the previous servers are still stopping
  await restarted;
  expect(manager.getDisabledTools()).toEqual([]);
});

const remote: ChildProcess[] = [];
afterEach(() => remote.splice(0).forEach((child) => child.kill()));

/**
 * Waits for the first output of the child, which is its URL. A test can therefore leave the port
 * open and read it from the configuration afterwards.
 */
async function remoteServer(transport: 'http' | 'sse', manner: string, port = '0') {
  const child = spawn(process.execPath, [SERVER, transport, manner, port]);
  remote.push(child);
  const [address] = await once(child.stdout, 'data');
  return normalizeServerConfig({ name: 'far', enabled: true, transport, url: String(address).trim() });
}

const greetFar = () => manager.callTool('mcp__far__greet_person', { name: 'Ada' });
const soon = () => new Promise((resolve) => setTimeout(resolve, 300));

test('a remote server that is still starting is asked again at the next call', async () => {
  await manager.start({ servers: [await remoteServer('http', '404')], disabledTools: [] });
  await manager.callTool('mcp__far__restart', {});
  await soon();
  await expect(greetFar()).rejects.toThrow('MCP server "far" is not connected');
  expect(states()).toEqual(['far error 8']);
  // Both calls arrive while the status is still `error`, and both must be answered over the
  // renewed connection.
  expect(await Promise.all([greetFar(), greetFar()])).toMatchObject(
    Array(2).fill({ content: 'Hello,\nAda' }),
  );
  expect(states()).toEqual(['far connected 8']);
});

test('a remote server that could not be reached at the start is tried again', async () => {
  const server = await remoteServer('http', '');
  // The configuration keeps the address of a server that is now gone, so the first connection
  // fails before any tool is known.
  remote.pop()?.kill();
  await soon();
  await manager.start({ servers: [server], disabledTools: [] });
  expect(states()).toEqual(['far error 0']);
  // Listening begins before the server is back, so that the change cannot be missed. No tool is
  // called: the manager's own retry, which it schedules only for remote transports, has to
  // reconnect.
  const told = new Promise((resolve) =>
    manager.onStatusChange(() => states()[0] === 'far connected 6' && resolve(true)),
  );
  await remoteServer('http', '', new URL(server.url!).port);
  expect(await told).toBe(true);
});

test('a server that has closed its event stream gets a new session, with a handshake', async () => {
  await manager.start({ servers: [await remoteServer('sse', 'strict')], disabledTools: [] });
  await manager.callTool('mcp__far__hang_up', {});
  await soon();
  expect(await greetFar()).toMatchObject({ content: 'Hello,\nAda' });
});

test('after a call without an answer, the next one begins a new session', async () => {
  const far = { ...(await remoteServer('sse', 'strict')), toolTimeout: 1000 };
  await manager.start({ servers: [far], disabledTools: [] });
  await manager.callTool('mcp__far__fall_silent', {});
  await soon();
  await expect(greetFar()).rejects.toThrow('timed out after 1s');
  expect(await greetFar()).toMatchObject({ content: 'Hello,\nAda' });
});

test('the calls of a server go on while another one is added', async () => {
  await manager.start({ servers: [server('a')], disabledTools: [] });
  const processId = async () => (await manager.callTool('mcp__a__look_around', {})).content;
  const before = await processId();
  // The new configuration of `a` is a different object with equal content. The manager compares by
  // value and keeps the connected client, so the answer is the same as before.
  await manager.start({ servers: [server('a'), server('b')], disabledTools: [] });
  expect([states(), await processId()]).toEqual([['a connected 6', 'b connected 6'], before]);
});

test('a call does not wait for a remote server that has died', async () => {
  await manager.start({ servers: [await remoteServer('http', '404')], disabledTools: [] });
  await expect(manager.callTool('mcp__far__break_down', {})).rejects.toThrow('Connection closed');
});

test('with overlapping changes, a server runs once, and the last change wins', async () => {
  const pids = join(mkdtempSync(join(tmpdir(), 'mcp-')), 'pids');
  // The shell appends its process id to the file passed as `$0`, then `exec` replaces it with the
  // server under the same id. Each line of the file is thus one started server.
  const noted = ['-c', 'echo $$ >> "$0"; exec "$@"', pids, process.execPath, SERVER, 'stdio'];
  const once = { servers: [server('once', true, { command: '/bin/sh', args: noted })], disabledTools: [] };
  // `sleep` never answers the handshake, so this connection stays pending until the next change
  // disconnects it.
  const silent = { servers: [server('silent', true, { command: 'sleep', args: ['60'] })], disabledTools: [] };
  const first = manager.start(once);
  await vi.waitFor(() => expect(manager.getServerInfos()[0]?.status).toBe('connecting'), 20_000);
  await Promise.all([first, manager.start(silent), manager.start(once), manager.restartServer('once')]);
  expect(states()).toEqual(['once connected 6']);
  const isRunning = (pid: string) => {
    try {
      // Signal 0 is not delivered; it only checks that the process exists, and throws if it does
      // not.
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  };
  const started = readFileSync(pids, 'utf8').trim().split('\n');
  // Of the noted ids, say 10, 20 and 30, only the last may still be running.
  expect(started.filter(isRunning)).toEqual(started.slice(-1));
});
