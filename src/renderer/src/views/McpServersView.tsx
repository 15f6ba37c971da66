import { Plug, Plus } from 'lucide-react';
import { create } from 'zustand';

import type { McpServerConfig } from '../../../shared/types/mcp';
import type { ServerFields } from '../components/settings/mcp/server-fields';
import { ServerCard } from '../components/settings/mcp/ServerCard';
import { ServerForm } from '../components/settings/mcp/ServerForm';
import { useMcpServers } from '../components/settings/mcp/useMcpServers';
import { Button } from '../components/ui/Button';
import { EmptyState, Spinner } from '../components/ui/EmptyState';
import { Section } from '../components/ui/Section';

/** An open form; one without a server makes a new one. */
interface OpenForm {
  server?: McpServerConfig;
}

/** Kept outside React: the view is unmounted without a question when the person looks something up elsewhere. */
const useOpenForm = create<{ form?: OpenForm; typed?: ServerFields }>(() => ({}));
const setForm = (form?: OpenForm) => useOpenForm.setState({ form, typed: undefined });

/** The servers whose tools the agent may call. In Chinese, whatever the language of the window. */
export function McpSettingsPanel() {
  const { servers, findServer, addServer, replaceServer, removeServer, restartServer, toggleTool } =
    useMcpServers();
  const { form, typed } = useOpenForm();

  const edit = async (name: string) => {
    const server = await findServer(name);
    if (server) setForm({ server });
  };
  const save = async (server: McpServerConfig) => {
    const isSaved = await (form?.server ? replaceServer(server) : addServer(server));
    if (isSaved && useOpenForm.getState().form === form) setForm(); // another may be open by now
  };

  return (
    <div lang="zh-CN" className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto max-w-3xl p-6 max-sm:p-3">
        <Section
          title="MCP 工具"
          icon={<Plug />}
          description="配置 MCP (Model Context Protocol) 服务器，为 AI Agent 扩展外部工具能力"
        >
          {form ? (
            <div className="animate-rise-in rounded-lg border bg-muted/40 p-4">
              <h4 className="mb-4 text-sm font-semibold">
                {form.server ? `编辑: ${form.server.name}` : '添加新服务器'}
              </h4>
              <ServerForm
                key={form.server?.name ?? ''}
                server={form.server}
                typed={typed}
                onType={(fields) => useOpenForm.setState({ typed: fields })}
                onSave={save}
                onCancel={() => setForm()}
              />
            </div>
          ) : (
            <Button variant="outline" className="w-full border-dashed" onClick={() => setForm({})}>
              <Plus />
              添加 MCP Server
            </Button>
          )}
          {servers && servers.length > 0 && (
            <ul className="flex flex-col gap-2">
              {servers.map((server) => (
                <li key={server.name}>
                  <ServerCard
                    server={server}
                    onRestart={(name) => void restartServer(name)}
                    onEdit={(name) => void edit(name)}
                    onRemove={(name) => void removeServer(name)}
                    onToggleTool={(fullName, enabled) => void toggleTool(fullName, enabled)}
                  />
                </li>
              ))}
            </ul>
          )}
          {!servers && (
            <p className="flex items-center justify-center gap-2 py-6 text-sm text-muted-foreground">
              <Spinner />
              加载中...
            </p>
          )}
          {servers?.length === 0 && (
            <EmptyState icon={<Plug />} title="暂无 MCP 服务器配置。点击上方按钮添加。" />
          )}
        </Section>
      </div>
    </div>
  );
}
