/*
 * Draws one MCP server as a collapsible card. The head sums up its state on one line and holds the
 * buttons, which stand outside the trigger so that using them does not fold the card. The body
 * lists the tools, or says why there are none. The card keeps no data of its own: clicks go to the
 * callbacks, and the result comes back as a new `server`.
 */
import { ChevronRight, Pencil, RotateCw, Trash2 } from 'lucide-react';
import { Collapsible } from 'radix-ui';

import { describeFailure } from '../../../../../shared/describe-failure';
import type { McpServerInfo } from '../../../../../shared/types/mcp';
import { useLanguage } from '../../../lib/language';
import { plural } from '../../../lib/plural';
import { IconButton } from '../../ui/Button';
import { StatusBadge } from './StatusBadge';
import { ToolItem } from './ToolItem';

interface ServerCardProps {
  server: McpServerInfo;
  /**
   * This and the next two callbacks get the server's `name`, not the `displayName` that the head
   * prefers to show.
   */
  onRestart: (name: string) => void;
  onEdit: (name: string) => void;
  onRemove: (name: string) => void;
  /**
   * ToolItem passes the tool's `name` here, which is not the `originalName` that a person sees.
   */
  onToggleTool: (fullName: string, enabled: boolean) => void;
}

const en = {
  stdio: 'Local process',
  tools: (count: number) => plural(count, 'tool'),
  leftOut: (count: number) => `${count} left out for some models`,
  installing: 'Still being installed, which can take some minutes',
  restart: 'Restart',
  edit: 'Edit',
  remove: 'Remove',
  noTools: 'This server offers no tools',
  notConnected: 'Its tools appear here once it is connected',
};

/**
 * Typed after the English texts, so a missing or misspelt entry does not compile.
 */
const zh: typeof en = {
  stdio: '本地进程',
  // Chinese nouns have no plural form, so the number is simply put in front.
  tools: (count) => `${count} 个工具`,
  leftOut: (count) => `${count} 个未提供给部分模型`,
  installing: '仍在安装，可能需要几分钟',
  restart: '重启',
  edit: '编辑',
  remove: '移除',
  noTools: '此服务器没有可用工具',
  notConnected: '连接后显示工具列表',
};

const TEXT = { en, zh };

/** One server; a click on its head shows its tools. */
export function ServerCard({ server, onRestart, onEdit, onRemove, onToggleTool }: ServerCardProps) {
  const { name, displayName, status, transport, toolCount, tools } = server;
  // The language itself is needed, not only the texts, because `describeFailure` takes it too.
  const language = useLanguage();
  const text = TEXT[language];
  // Shown on the head and, if there are no tools, once more in the body, where it takes the place
  // of the hint about the connection.
  const reason = server.reason && describeFailure(server.reason, language);
  // Counts tools, not models: one tool kept from two models adds 1. A disabled tool is passed
  // over, since nobody expects a model to get it.
  const leftOut = tools.filter((tool) => tool.enabled && tool.leftOut).length;
  // Only 'stdio' has a translated label; the others are abbreviations, so 'sse' becomes 'SSE'.
  const way = transport === 'stdio' ? text.stdio : transport.toUpperCase();
  return (
    <Collapsible.Root className="ui-card group/card">
      <div className="flex items-center gap-1 pr-2">
        <Collapsible.Trigger className="flex min-w-0 flex-1 items-center gap-2.5 rounded-lg py-2.5 pl-3 text-left select-none">
          <ChevronRight
            className="size-4 shrink-0 text-faint transition-transform duration-base group-data-[state=open]/card:rotate-90"
            aria-hidden
          />
          <span className="min-w-0 flex-1">
            <span className="flex items-center gap-2">
              <span className="truncate text-sm font-medium">{displayName || name}</span>
              <StatusBadge status={status} />
            </span>
            <span className="block truncate text-xs text-muted-foreground">
              {way}
              {toolCount > 0 && ` · ${text.tools(toolCount)}`}
              {leftOut > 0 && <span className="text-destructive">{` · ${text.leftOut(leftOut)}`}</span>}
              {server.isInstalling && ` · ${text.installing}`}
              {reason && <span className="text-destructive">{` · ${reason}`}</span>}
            </span>
          </span>
        </Collapsible.Trigger>
        <IconButton label={text.restart} disabled={status === 'connecting'} onClick={() => onRestart(name)}>
          <RotateCw />
        </IconButton>
        <IconButton label={text.edit} onClick={() => onEdit(name)}>
          <Pencil />
        </IconButton>
        <IconButton label={text.remove} className="text-destructive" onClick={() => onRemove(name)}>
          <Trash2 />
        </IconButton>
      </div>
      <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
        <div className="border-t p-1.5">
          {tools.length > 0 ? (
            <ul>
              {tools.map((tool) => (
                <ToolItem key={tool.originalName} tool={tool} onToggle={onToggleTool} />
              ))}
            </ul>
          ) : (
            <p className="px-2.5 py-2 text-xs wrap-anywhere text-muted-foreground">
              {reason ?? (status === 'connected' ? text.noTools : text.notConnected)}
            </p>
          )}
        </div>
      </Collapsible.Content>
    </Collapsible.Root>
  );
}
