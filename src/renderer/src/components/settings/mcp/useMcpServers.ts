import { useEffect, useState } from 'react';

import type { McpServerConfig, McpServerInfo } from '../../../../../shared/types/mcp';
import { getLanguage } from '../../../lib/language';
import { offerUndo } from '../../../lib/offer-undo';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { toFields } from './server-fields';

const POLL_EVERY_MS = 400;
const REMOVED = { en: 'Server removed', zh: '已移除服务器' };
const REPLACED = { en: 'The server of this name was replaced', zh: '已替换同名服务器' };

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

  const readServers = async () => (await window.api.mcpGetConfig()).servers;
  /**
   * Changes the list as it is stored now, not as it is shown, so that no earlier change is lost. Returns whether it is
   * stored, without waiting for the servers to start: a dead one takes half a minute.
   */
  async function edit(rewrite: (stored: McpServerConfig[]) => McpServerConfig[]): Promise<boolean> {
    let servers: McpServerConfig[];
    try {
      servers = rewrite(await readServers());
    } catch (error) {
      reportUnsaved(error);
      return false;
    }
    const hasStarted = change(() => window.api.mcpSaveServers(servers));
    const textOf = (list: McpServerConfig[]) => JSON.stringify(list.map(toFields));
    const isStored = await readServers().then(
      (stored) => textOf(stored) === textOf(servers),
      () => false,
    );
    return isStored || hasStarted;
  }

  return {
    servers,
    /** The first such configuration with its keys; undefined when there is none, or when they cannot be read. */
    findServer: (isWanted: (server: McpServerConfig) => boolean): Promise<McpServerConfig | undefined> =>
      readServers().then(
        (stored) => stored.find(isWanted),
        () => undefined,
      ),
    addServer: async (server: McpServerConfig) => {
      let replaced: McpServerConfig | undefined;
      const isAdded = await edit((stored) => {
        replaced = stored.find(({ name }) => name === server.name);
        return [...stored.filter((other) => other !== replaced), server];
      });
      const earlier = replaced;
      const restore = () => edit((stored) => replaceByName(stored, earlier ?? server));
      if (isAdded && earlier) offerUndo(REPLACED[getLanguage()], server.name, restore);
      return isAdded;
    },
    /** One that was removed meanwhile comes back. */
    changeServer: (edited: McpServerConfig, change: (stored: McpServerConfig) => McpServerConfig) =>
      edit((stored) =>
        replaceByName(stored, change(stored.find(({ name }) => name === edited.name) ?? edited)),
      ),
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

function replaceByName(servers: McpServerConfig[], server: McpServerConfig): McpServerConfig[] {
  const place = servers.findIndex(({ name }) => name === server.name);
  return place === -1 ? [...servers, server] : servers.with(place, server);
}
