/*
 * Checks that installations of one package never overlap and are not cut off, even when the server
 * is removed or the program killed. A shell script plays npx: it takes three seconds, writes to a
 * log whether it was alone, and then becomes a real MCP server. Some tests start a second Node
 * program, which shares only the lock files with this one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterAll, expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { packageOf } from './installation';
import { normalizeServerConfig } from './mcp-config';
import { McpManager } from './mcp-manager';

const SERVER = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));

/** Installs for three seconds, and notes whether it was alone and has finished. */
const PLAYED_NPX = `#!/bin/sh
cd "$(dirname "$0")"
mkdir unpacking && echo alone >> log || echo two at once >> log
sleep 3
rmdir unpacking && echo finished >> log
shift 2
exec "$@"`;

/**
 * Collected so that the servers of failed tests are stopped as well.
 */
const managers: McpManager[] = [];
afterAll(() => Promise.all(managers.map((manager) => manager.stop())));

function playNpx() {
  const manager = new McpManager();
  managers.push(manager);
  const folder = mkdtempSync(join(tmpdir(), 'npx-'));
  const command = join(folder, 'npx');
  writeFileSync(command, PLAYED_NPX, { mode: 0o755 });
  return {
    manager,
    states: () => manager.getServerInfos().map(({ name, status }) => `${name} ${status}`),
    // Throws until the script has written its first line, which `vi.waitFor` takes as a reason to
    // try again.
    log: () => readFileSync(join(folder, 'log'), 'utf8').trim().split('\n'),
    server: (name: string) => {
      // The folder stands where the package name belongs. As it is new for each call, concurrent
      // tests have different locks and do not block each other. The script drops these first two
      // arguments and runs the rest.
      const args = ['-y', folder, process.execPath, SERVER, 'stdio'];
      return normalizeServerConfig({ name, enabled: true, command, args });
    },
  };
}

const ONCE = ['alone', 'finished'];

test.concurrent('nobody waits for an installation, and another one of the same package does', async () => {
  const { manager, states, server, log } = playNpx();
  const heard: string[] = [];
  const unsubscribe = manager.onStatusChange(() => heard.push(states().join()));
  await manager.start({ servers: [server('a')], disabledTools: [] }, 100);
  expect(states()).toEqual(['a connecting']);
  await manager.start({ servers: [server('b'), server('a')], disabledTools: [] });
  await vi.waitFor(() => expect(heard.at(-1)).toBe('b connected,a connected'), 40_000);
  unsubscribe();
  // Two installations for two servers: "a" went on with its own when "b" was added, and "b" began
  // only after that.
  expect(log()).toEqual([...ONCE, ...ONCE]);
});

test.concurrent('an installation is finished when its server is removed, and only then begun again', async () => {
  const { manager, states, server, log } = playNpx();
  await manager.start({ servers: [server('a')], disabledTools: [] }, 100);
  await vi.waitFor(() => expect(log()).toEqual(['alone']), 40_000);
  const start = performance.now();
  await manager.removeServer('a');
  // Far less than the three seconds of the installation, so the removal did not wait for it.
  expect(performance.now() - start).toBeLessThan(1500);
  expect(log()).toEqual(['alone']);
  await manager.addServer(server('a'));
  await vi.waitFor(() => expect(states()).toEqual(['a connected']), 40_000);
  // The first installation finished although its server was gone, and the new server waited for it
  // before installing again.
  expect(log()).toEqual([...ONCE, ...ONCE]);
});

test.concurrent('an installation is finished when the program is killed, and its next run waits for that', async () => {
  const { manager, states, server, log } = playNpx();
  const module = await bundleForNode(join(import.meta.dirname, 'mcp-client.ts'));
  // With `-e`, Node puts the first extra argument at `process.argv[1]`, here the bundled module,
  // followed by the config.
  const script = `
    const { McpClient } = await import(process.argv[1]);
    void new McpClient(JSON.parse(process.argv[2])).connect();`;
  const args = ['--input-type=module', '-e', script, module, JSON.stringify(server('a'))];
  const program = spawn(process.execPath, args);
  await vi.waitFor(() => expect(log()).toEqual(['alone']), 40_000);
  // SIGKILL leaves no chance to clean up, so the lock stays behind. The next run has to wait while
  // the process named in it is alive.
  program.kill('SIGKILL');
  await manager.start({ servers: [server('a')], disabledTools: [] });
  await vi.waitFor(() => expect(states()).toEqual(['a connected']), 40_000);
  expect(log()).toEqual([...ONCE, ...ONCE]);
});

test.concurrent('an installation does not begin when the program is killed before others can see its lock', async () => {
  const { manager, states, server, log } = playNpx();
  const module = await bundleForNode(join(import.meta.dirname, 'mcp-client.ts'));
  // Replaces the function that writes the lock: the program blocks for a second and then kills
  // itself, so no lock ever appears. An installation begun before the lock would have time to show
  // up in the log.
  const script = `
    import fs from 'node:fs';
    import { syncBuiltinESMExports } from 'node:module';
    const { writeFileSync } = fs;
    fs.writeFileSync = (path, ...more) => {
      if (!path.includes('installing')) return writeFileSync(path, ...more);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000); // a busy machine
      process.kill(process.pid, 'SIGKILL');
    };
    syncBuiltinESMExports();
    const { McpClient } = await import(process.argv[1]);
    void new McpClient(JSON.parse(process.argv[2])).connect();`;
  const args = ['--input-type=module', '-e', script, module, JSON.stringify(server('a'))];
  // Ending by this signal proves that the program got as far as writing the lock.
  expect(await once(spawn(process.execPath, args), 'exit')).toEqual([null, 'SIGKILL']);
  await manager.start({ servers: [server('a')], disabledTools: [] });
  await vi.waitFor(() => expect(states()).toEqual(['a connected']), 40_000);
  // One installation only, that of the manager: the killed program never began its own.
  expect(log()).toEqual(ONCE);
});

// The runner must be a whole word at the start or after a slash or space, so "npx-server" in a
// path does not count. Options before the package are skipped, and later arguments such as a
// folder with a space are ignored.
test.each([
  ['npx', ['-y', '@scope/server', '/My Notes'], '@scope/server'],
  ['C:\\Program Files\\nodejs\\npx.cmd', ['server'], 'server'],
  ['cmd', ['/c', 'npx', '-y', 'server'], 'server'],
  ['/home/me/.local/bin/uvx', ['server'], 'server'],
  ['pnpm', ['dlx', 'server'], 'server'],
  ['node', ['/srv/npx-server/index.js', 'x'], undefined],
  ['pnpm', ['start'], undefined],
])('%s %j installs %s', (command, args, name) => {
  expect(packageOf(normalizeServerConfig({ name: 'a', command, args }))).toBe(name);
});
