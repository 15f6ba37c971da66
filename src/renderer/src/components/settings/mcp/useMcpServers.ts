import { useEffect, useState } from 'react';

import type { McpServerConfig, McpServerInfo } from '../../../../../shared/types/mcp';
import { getLanguage } from '../../../lib/language';
import { offerUndo } from '../../../lib/offer-undo';
import { reportUnsaved } from '../../../lib/report-unsaved';

const POLL_EVERY_MS = 400;
const REMOVED = { en: 'Server removed', zh: '已移除服务器' };

/** The MCP servers with their current state, and the operations on them. `servers` is undefined until it is loaded. */
export function useMcpServers() {
  const [servers, setServers] = useState<McpServerInfo[]>();
  const [openChanges, setOpenChanges] = useState(0);
  const isChanging = openChanges > 0 || servers?.some(({ status }) => status === 'connecting');

  useEffect(() => window.api.onMcpStatusChanged(setServers), []);
  useEffect(() => {
    window.api.mcpGetServers().then(setServers, () => setServers([]));
  }, []);

  // Polls while servers connect, because the status event comes only when the slowest of them has finished.
  useEffect(() => {
    if (!isChanging) return;
    const poll = () => window.api.mcpGetServers().then(setServers, () => {});
    const timer = setInterval(() => void poll(), POLL_EVERY_MS);
    return () => clearInterval(timer);
  }, [isChanging]);

  /** Returns whether the change succeeded. */
  async function change(request: () => Promise<McpServerInfo[]>): Promise<boolean> {
    setOpenChanges((count) => count + 1);
    try {
      setServers(await request());
      return true;
    } catch (error) {
      reportUnsaved(error);
      return false;
    } finally {
      setOpenChanges((count) => count - 1);
    }
  }

  /** Changes the list as it is stored now, not as it is shown, so that no earlier change is lost. */
  const edit = (rewrite: (stored: McpServerConfig[]) => McpServerConfig[]) =>
    change(async () => {
      const stored = await window.api.mcpGetConfig();
      return window.api.mcpSaveServers(rewrite(stored.servers));
    });

  return {
    servers,
    /** The stored configuration with its keys; undefined when it cannot be read. */
    findServer: async (name: string): Promise<McpServerConfig | undefined> => {
      const stored = await window.api.mcpGetConfig().catch(() => undefined);
      return stored?.servers.find((server) => server.name === name);
    },
    addServer: (server: McpServerConfig) =>
      edit((stored) => [...stored.filter(({ name }) => name !== server.name), server]),
    changeServer: (name: string, change: (server: McpServerConfig) => McpServerConfig) =>
      edit((stored) => stored.map((server) => (server.name === name ? change(server) : server))),
    removeServer: async (name: string) => {
      let removed: McpServerConfig | undefined;
      const isRemoved = await edit((stored) => {
        removed = stored.find((server) => server.name === name);
        return stored.filter((server) => server.name !== name);
      });
      const server = removed;
      if (!isRemoved || !server) return;
      const restore = () =>
        edit((stored) => (stored.some((other) => other.name === name) ? stored : [...stored, server]));
      offerUndo(REMOVED[getLanguage()], name, restore);
    },
    restartServer: (name: string) => change(() => window.api.mcpRestartServer(name)),
    toggleTool: (fullName: string, enabled: boolean) =>
      change(() => window.api.mcpToggleTool(fullName, enabled)),
  };
}
