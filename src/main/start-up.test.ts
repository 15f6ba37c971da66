/*
 * Runs the real list of vault services against a played model and a played MCP server, then checks
 * that closing the vault brings threads and child processes back to the earlier count. The
 * settings and the model endpoint are in place before the first call of running(), so only what
 * the vault adds can differ. Each service is first seen at work, because a close with nothing
 * running would prove little.
 */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

import { expect, onTestFinished, test } from 'vitest';

import { makeVault } from '../../tests/support/make-vault';
import { startModelEndpoint } from '../../tests/support/model-endpoint';
import { modelSettings } from '../../tests/support/model-settings';
import type { DesktopWindow } from '../platform/desktop/types';
import { answerUnattended } from './ai/answer-unattended';
import { setMainWindow } from './ipc/main-window';
import { mcpManager } from './mcp/mcp-manager';
import { createConversation } from './sessions/session-system';
import { saveModels, saveProviders, setBashYoloMode, setConfig } from './settings/config-store';
import { VAULT_SERVICES } from './start-up';
import { getIndexer } from './vault/open-index';
import { createVaultServices } from './vault/vault-services';

const MCP_SERVER = fileURLToPath(new URL('../../tests/support/mcp-server.mjs', import.meta.url));

test.skipIf(process.platform === 'win32')(
  'after a vault is closed, nothing of it is left running',
  async () => {
    const sink: Partial<DesktopWindow> = {
      send: () => {},
      sendGrowing: () => {},
      isDestroyed: () => false,
    };
    setMainWindow(sink as DesktopWindow);
    const model = await startModelEndpoint();
    onTestFinished(() => model.close());
    const { providers, models } = modelSettings(model);
    saveProviders(providers);
    saveModels(models);
    setBashYoloMode(true);
    setConfig('mcp', {
      servers: [
        { name: 'played', enabled: true, command: process.execPath, args: [MCP_SERVER, 'stdio', 'played'] },
      ],
    });
    // Taken before the vault opens; the last expectation compares with this whole object, threads
    // and commands alike.
    const before = running();

    const vault = createVaultServices(VAULT_SERVICES);
    await vault.open(makeVault({ 'note.md': 'Hello' }));
    await expect.poll(() => getIndexer()?.getStatus().noteCount).toBe(1);
    await expect.poll(() => mcpManager.getServerInfos()[0]?.status).toBe('connected');
    await getIndexer()?.query('SELECT path FROM notes');
    // The command sleeps for 1000 s and the run may take 60 s, so neither ends by itself while the
    // test is quick: the result 'stopped' comes from closing the vault.
    model.reply({ toolCalls: [{ name: 'bash', args: { command: 'sleep 1000' } }] });
    const run = answerUnattended({
      session: await createConversation('At work'),
      text: 'Wait',
      config: { providerId: 'played', modelId: 'played-large' },
      timeLimitMs: 60_000,
    });
    await expect.poll(() => running().processes.join()).toContain('sleep 1000');
    expect(running().threads).toBeGreaterThan(before.threads);

    await vault.close();
    expect(await run).toBe('stopped');
    expect(getIndexer()).toBeUndefined();
    await expect.poll(running).toEqual(before);
  },
);

/** The worker threads and child processes of this process. */
function running() {
  const { workers } = process.report.getReport() as { workers: unknown[] };
  // The equals signs suppress the headings of ps. A row that does not match becomes an empty
  // array, whose parent is undefined and equals no pid.
  const rows = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((row) => /^\s*(\d+)\s+(\d+)\s+(.*)/.exec(row) ?? []);
  // Walks down the process tree: with rows "12 10 sh" and "13 12 sleep 1000", below('10') gives
  // ['sh', 'sleep 1000'].
  const below = (pid: string): string[] =>
    rows
      .filter(([, , parent]) => parent === pid)
      .flatMap(([, child = '', , command = '']) => [command, ...below(child)]);
  // The ps that makes the list is itself a child of this process, so it is left out.
  return {
    threads: workers.length,
    processes: below(String(process.pid)).filter((command) => !command.startsWith('ps ')),
  };
}
