/*
 * Lists the MCP servers in English or Chinese and opens an editor above them to add or change one.
 * The panel keeps just which form is open, while the typed fields live in ServerEditor, which is
 * mounted for as long as the form is. On saving, the editor hands up a function that turns the
 * stored entry into the new one, and the panel passes it to changeServer or calls it without an
 * entry for addServer. The answer travels back as a boolean, and the editor closes itself when it
 * is true.
 */
import { Plug, Plus } from 'lucide-react';
import { useState } from 'react';

import type { McpServerConfig } from '../../../shared/types/mcp';
import { toConfig, toFields } from '../components/settings/mcp/server-fields';
import { ServerCard } from '../components/settings/mcp/ServerCard';
import { ServerForm } from '../components/settings/mcp/ServerForm';
import { useMcpServers } from '../components/settings/mcp/useMcpServers';
import { Button } from '../components/ui/Button';
import { EmptyState, Spinner } from '../components/ui/EmptyState';
import { ListRow } from '../components/ui/ListRow';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useForm } from '../hooks/useDraft';
import { useText } from '../lib/language';

const en = {
  title: 'MCP Tools',
  description: 'Connect MCP (Model Context Protocol) servers to give the AI agent more tools.',
  add: 'Add MCP Server',
  loading: 'Loading...',
  empty: 'No MCP servers yet. Add one with the button above.',
  newServer: 'Add a server',
  edited: (name: string) => `Edit: ${name}`,
};

/**
 * The type makes a text that is missing here an error when the types are checked.
 */
const zh: typeof en = {
  title: 'MCP 工具',
  description: '配置 MCP (Model Context Protocol) 服务器，为 AI Agent 扩展外部工具能力',
  add: '添加 MCP Server',
  loading: '加载中...',
  empty: '暂无 MCP 服务器配置。点击上方按钮添加。',
  newServer: '添加新服务器',
  edited: (name) => `编辑: ${name}`,
};

const TEXT = { en, zh };

/** Without a server it is the form for a new one. */
interface OpenForm {
  edited?: McpServerConfig;
}

/** The servers whose tools the agent may call. */
export function McpSettingsPanel() {
  const text = useText(TEXT);
  const { servers, findServer, addServer, changeServer, removeServer, restartServer, toggleTool } =
    useMcpServers();
  // Undefined means that no form is open, an empty object is the form for a new server, and edited
  // holds the server to change.
  const [form, setForm] = useState<OpenForm>();

  const edit = async (name: string) => {
    // The listed servers carry their status, whereas the form needs the stored configuration, so
    // it is looked up on each click. If it is not found, an open form stays as it is.
    const edited = await findServer((server) => server.name === name);
    if (edited) setForm({ edited });
  };

  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
        <ViewHeading title={text.title} icon={<Plug aria-hidden />} description={text.description} />
        {form ? (
          <ServerEditor
            key={form.edited?.name ?? ''}
            edited={form.edited}
            onStore={(toStored) => {
              // For a new server toStored gets no argument, so toConfig works from the fields
              // alone. For a change the function itself is passed on, to be applied to the entry
              // as it is stored at that time.
              const { edited } = form;
              return edited ? changeServer(edited, toStored) : addServer(toStored());
            }}
            onClose={() => setForm(undefined)}
          />
        ) : (
          <Button variant="outline" className="w-full border-dashed" onClick={() => setForm({})}>
            <Plus />
            {text.add}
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
            {text.loading}
          </p>
        )}
        {servers?.length === 0 && !form && <EmptyState icon={<Plug />} title={text.empty} />}
      </div>
    </div>
  );
}

interface ServerEditorProps {
  /** As it is stored; missing for a new server. */
  edited?: McpServerConfig;
  /** Resolves with whether it was stored. */
  onStore: (toStored: (stored?: McpServerConfig) => McpServerConfig) => Promise<boolean>;
  onClose: () => void;
}

/**
 * The panel gives it the server's name as key, or '' for a new one. Pressing "Edit" on b while a
 * is open thus mounts a new editor, and the fields of a cannot end up in b.
 */
function ServerEditor({ edited, onStore, onClose }: ServerEditorProps) {
  const text = useText(TEXT);
  // Worked out once per mount, so useForm and ServerForm get the same object on every render, even
  // if the panel renders again.
  const [stored] = useState(() => toFields(edited));
  const draft = useForm(stored);
  const save = async () => {
    // When storing yields false the editor stays open with what was typed, so that it can be tried
    // again.
    if (await draft.save((fields) => onStore((latest) => toConfig(fields, latest)))) onClose();
  };
  // Drops the typed fields as well as closing. A successful save closes without this step.
  const cancel = () => {
    draft.drop();
    onClose();
  };
  return (
    <div className="ui-card animate-rise-in p-4">
      <h3 className="mb-4 text-sm font-semibold">{edited ? text.edited(edited.name) : text.newServer}</h3>
      <ServerForm
        fields={draft.value}
        stored={edited && stored}
        onType={draft.change}
        onSave={save}
        onCancel={cancel}
      />
    </div>
  );
}
