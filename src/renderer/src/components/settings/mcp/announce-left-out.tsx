import { toast } from 'sonner';

import type { McpServerInfo } from '../../../../../shared/types/mcp';
import { tryTo } from '../../../../../shared/values';
import { Says } from '../../desktop/toasts/Says';

const en = {
  title: (model: string) => `${model} takes no more tools`,
  description: (servers: string) =>
    `It does not get all tools of ${servers}. Switch off under "MCP Tools" what you do not need.`,
  close: 'Close',
};
const zh: typeof en = {
  title: (model) => `${model} 无法接收更多工具`,
  description: (servers) =>
    `以下服务器的工具未全部提供给它：${servers}。请在「MCP 工具」中关闭不需要的工具。`,
  close: '关闭',
};
const TEXT = { en, zh };

/** What a person has closed is not shown again, also after a restart, until the list has changed. */
const closedKey = (model: string) => `marigrove:left-out-tools:${model}`;
const hasClosed = (model: string, list: string): boolean =>
  tryTo(() => localStorage.getItem(closedKey(model))) === list;

/** Shows a toast when a model does not get all tools, because there are too many. Returns the unsubscribe function. */
export function announceLeftOutTools(): () => void {
  const told = new Map<string, string>();
  const tell = (servers: McpServerInfo[]) => {
    for (const [model, names] of serversByModel(servers)) {
      const list = names.join(', ');
      if (told.get(model) === list || hasClosed(model, list)) continue;
      told.set(model, list);
      toast.warning(<Says say={(language) => TEXT[language].title(model)} />, {
        id: `left-out-tools ${model}`, // replaces the notice that still stands
        description: <Says say={(language) => TEXT[language].description(list)} />,
        duration: Infinity,
        action: {
          label: <Says say={(language) => TEXT[language].close} />,
          onClick: () => tryTo(() => localStorage.setItem(closedKey(model), list)),
        },
      });
    }
  };
  window.api.mcpGetServers().then(tell, () => {}); // a task may have asked a model before there was a window
  return window.api.onMcpStatusChanged(tell);
}

function serversByModel(servers: McpServerInfo[]): Map<string, string[]> {
  const byModel = new Map<string, string[]>();
  for (const { name, displayName, tools } of servers) {
    const leftOut = tools.flatMap((tool) => (tool.enabled ? (tool.leftOut ?? []) : []));
    for (const model of new Set(leftOut.filter((one) => one.isOneTooMany).map((one) => one.model))) {
      byModel.set(model, [...(byModel.get(model) ?? []), displayName || name]);
    }
  }
  return byModel;
}
