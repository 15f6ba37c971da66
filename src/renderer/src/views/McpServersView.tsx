/*
 * Shows the MCP servers together with a form to add or change one, and hands what is done on a
 * card to useMcpServers. The open form is the value of a draft: null means closed, a value without
 * editedName is a new server, and one with it is a change of that server. Opening, typing, saving
 * and cancelling all go through this draft. A draft that comes back without its secret fields is
 * first filled up from the stored server, and until then the add button stands in place of the
 * form.
 */
import { Plug, Plus } from 'lucide-react';
import { useEffect } from 'react';

import { type ServerFields, toConfig, toFields } from '../components/settings/mcp/server-fields';
import { ServerCard } from '../components/settings/mcp/ServerCard';
import { ServerForm } from '../components/settings/mcp/ServerForm';
import { useMcpServers } from '../components/settings/mcp/useMcpServers';
import { Button } from '../components/ui/Button';
import { EmptyState, Spinner } from '../components/ui/EmptyState';
import { ListRow } from '../components/ui/ListRow';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useDraft } from '../hooks/useDraft';

/** The open form. The name of the edited server is missing for a new one. */
interface OpenForm extends ServerFields {
  editedName?: string;
}

/** Keys stand in any of these. They are missing after a restart of the program. */
const SECRETS = ['args', 'env', 'url', 'headers'];

/** The servers whose tools the agent may call. In Chinese, whatever the language of the window. */
export function McpSettingsPanel() {
  const { servers, findServer, addServer, changeServer, removeServer, restartServer, toggleTool } =
    useMcpServers();
  // The add button spreads the latest value over toFields(undefined). Spreading null adds nothing,
  // so a closed form starts with the fields of a new server.
  const draft = useDraft<OpenForm | null>('mcp-server', null, { secrets: SECRETS });
  const form = draft.value;
  // args is one of the secret keys, so its absence marks a draft that came back without them. Any
  // other value, also an empty one, counts as complete.
  const isComplete = form?.args !== undefined;

  // Without a dependency list this runs after every render, so it must return early unless an open
  // form lacks its args. Once they are filled in, the next run stops here.
  useEffect(() => {
    if (!form || isComplete) return;
    const complete = async () => {
      // In the merge below the form comes last: what the draft still holds wins, and the stored
      // server supplies just the keys that it lacks.
      const server = form.editedName === undefined ? undefined : await findServer(form.editedName);
      draft.change({ ...toFields(server), ...form });
    };
    void complete();
  });

  // Replaces the whole draft, also one that is open for another server. If the name is not found,
  // the form stays as it is.
  const edit = async (name: string) => {
    const server = await findServer(name);
    if (server) draft.change({ ...toFields(server), editedName: name });
  };
  const save = async () => {
    if (!form) return;
    // The name with which the form was opened picks the stored entry, whatever the fields say by
    // now.
    const { editedName } = form;
    await draft.save(() =>
      editedName === undefined
        ? addServer(toConfig(form))
        : changeServer(editedName, (stored) => toConfig(form, stored)),
    );
  };

  return (
    <div lang="zh-CN" className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
        <ViewHeading
          title="MCP 工具"
          icon={<Plug aria-hidden />}
          description="配置 MCP (Model Context Protocol) 服务器，为 AI Agent 扩展外部工具能力"
        />
        {form && isComplete ? (
          <div className="ui-card animate-rise-in p-4">
            <h3 className="mb-4 text-sm font-semibold">
              {form.editedName === undefined ? '添加新服务器' : `编辑: ${form.editedName}`}
            </h3>
            <ServerForm
              key={form.editedName ?? ''}
              isNew={form.editedName === undefined}
              fields={form}
              onType={(fields) => draft.change({ ...form, ...fields })}
              onSave={save}
              onCancel={draft.drop}
            />
          </div>
        ) : (
          <Button
            variant="outline"
            className="w-full border-dashed"
            onClick={() => draft.change((latest) => ({ ...toFields(undefined), ...latest }))}
          >
            <Plus />
            添加 MCP Server
          </Button>
        )}
        {servers && servers.length > 0 && (
          <ul className="flex flex-col gap-2">
            {servers.map((server) => (
              <ListRow key={server.name}>
                <ServerCard
                  server={server}
                  onRestart={(name) => void restartServer(name)}
                  onEdit={(name) => void edit(name)}
                  onRemove={(name) => void removeServer(name)}
                  onToggleTool={(fullName, enabled) => void toggleTool(fullName, enabled)}
                />
              </ListRow>
            ))}
          </ul>
        )}
        {!servers && (
          <p className="flex items-center justify-center gap-2 py-6 text-sm text-muted-foreground">
            <Spinner />
            加载中...
          </p>
        )}
        {servers?.length === 0 && !form && (
          <EmptyState icon={<Plug />} title="暂无 MCP 服务器配置。点击上方按钮添加。" />
        )}
      </div>
    </div>
  );
}
