import { useEffect, useState } from 'react';

import type { McpServerConfig, McpServerInfo } from '../../../../../shared/types/mcp';
import { createLogger } from '../../../lib/logger';

const logger = createLogger('mcp');
const LOOK_EVERY_MS = 400;

/** The servers as they stand, and what can be done to them. Without a list until the first answer. */
export function useMcpServers() {
  const [servers, setServers] = useState<McpServerInfo[]>();
  const [openChanges, setOpenChanges] = useState(0);
  const isInMotion = openChanges > 0 || servers?.some(({ status }) => status === 'connecting');

  useEffect(() => window.api.onMcpStatusChanged(setServers), []);
  useEffect(() => {
    window.api.mcpGetServers().then(setServers, () => setServers([]));
  }, []);

  // A change is told once all servers have settled; a slow one is worth watching until then.
  useEffect(() => {
    if (!isInMotion) return;
    const look = () => window.api.mcpGetServers().then(setServers, () => {});
    const timer = setInterval(() => void look(), LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [isInMotion]);

  /** Says whether the change was made. */
  async function change(request: () => Promise<McpServerInfo[]>): Promise<boolean> {
    setOpenChanges((count) => count + 1);
    try {
      setServers(await request());
      return true;
    } catch (error) {
      logger.error('A change failed:', error);
      return false;
    } finally {
      setOpenChanges((count) => count - 1);
    }
  }

  /** Works on the list as it is stored now, so that no earlier change is lost. */
  const edit = (rewrite: (stored: McpServerConfig[]) => McpServerConfig[]) =>
    change(async () => {
      const stored = await window.api.mcpGetConfig();
      return window.api.mcpSaveServers(rewrite(stored.servers));
    });

  return {
    servers,
    /** As it is stored, keys included; nothing when that cannot be read. */
    findServer: async (name: string): Promise<McpServerConfig | undefined> => {
      const stored = await window.api.mcpGetConfig().catch(() => undefined);
      return stored?.servers.find((server) => server.name === name);
    },
    addServer: (server: McpServerConfig) =>
      edit((stored) => [...stored.filter(({ name }) => name !== server.name), server]),
    replaceServer: (server: McpServerConfig) =>
      edit((stored) => stored.map((other) => (other.name === server.name ? server : other))),
    removeServer: (name: string) => edit((stored) => stored.filter((server) => server.name !== name)),
    restartServer: (name: string) => change(() => window.api.mcpRestartServer(name)),
    toggleTool: (fullName: string, enabled: boolean) =>
      change(() => window.api.mcpToggleTool(fullName, enabled)),
  };
}
