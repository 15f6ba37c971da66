/*
 * Drives McpSettingsPanel through a stubbed bridge, whose server list is the variable `stored`.
 * Saves from the panel land in `stored`, tests change it directly to play another writer, and
 * `tell` sends statuses as the main process would. An open form outlives its view, so a test has
 * to end with the form closed, or the next one would begin with it.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import type { McpServerConfig, McpServerInfo } from '../../../shared/types/mcp';
import { McpSettingsPanel } from './McpServersView';

const config = (name: string): McpServerConfig => ({
  name,
  displayName: name,
  enabled: true,
  transport: 'stdio',
  command: 'npx',
  args: [],
  env: {},
});

/**
 * The empty display name makes a card fall back to the name. `more` is spread last, so a test
 * states only what differs.
 */
const info = (name: string, more: Partial<McpServerInfo> = {}): McpServerInfo => ({
  name,
  displayName: '',
  status: 'connected',
  toolCount: 0,
  tools: [],
  transport: 'stdio',
  ...more,
});

let stored: McpServerConfig[];
/**
 * Set when the panel subscribes, so a test may call it only after rendering.
 */
let tell: (servers: McpServerInfo[]) => void;
const mcpSaveServers = vi.fn<(servers: McpServerConfig[]) => Promise<McpServerInfo[]>>();

beforeEach(() => {
  // Set again before each test, because one of them puts in a version that does not answer.
  mcpSaveServers.mockImplementation(async (servers) => {
    stored = servers;
    return servers.map(({ name }) => info(name));
  });
  stored = ['a', 'b'].map(config);
  // The getters read `stored` when they are called, so a list assigned later in a test is what the
  // next call returns.
  vi.stubGlobal('api', {
    mcpGetConfig: async () => ({ servers: stored, disabledTools: [] }),
    mcpGetServers: async () => stored.map(({ name }) => info(name)),
    mcpSaveServers,
    onMcpStatusChanged: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
  });
});

/**
 * A string name has to match in full: '添加' finds the button of the form but not '添加 MCP Server'.
 * That is why waiting for the longer name shows that the form has closed.
 */
const press = (name: string, index = 0) => fireEvent.click(screen.getAllByRole('button', { name })[index]!);
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const fill = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });

test.each<[Partial<McpServerInfo>, string, string]>([
  [{ transport: 'http' }, 'a已连接HTTP', '此服务器没有可用工具'],
  [{ status: 'connecting', displayName: 'A' }, 'A连接中...本地进程', '连接后显示工具列表'],
  [
    { status: 'connecting', isInstalling: true },
    'a连接中...本地进程 · Still being installed, which can take some minutes',
    '连接后显示工具列表',
  ],
  [{ status: 'error', transport: 'sse' }, 'a连接失败SSE', '连接后显示工具列表'],
  [{ status: 'error', reason: 'Not found' }, 'a连接失败本地进程 · Not found', 'Not found'],
  [{ status: 'disconnected', toolCount: 3 }, 'a未连接本地进程 · 3 个工具', '连接后显示工具列表'],
])('the card of a server %j', async (server, head, whenOpen) => {
  render(<McpSettingsPanel />);
  // Waits for the first load, so that its answer cannot replace the status told next.
  await screen.findAllByText('已连接');
  // The message replaces the whole list, which leaves a single card, so the query for one
  // collapsed button is unambiguous.
  act(() => tell([info('a', server)]));
  const card = screen.getByRole('button', { expanded: false });
  // textContent joins the parts without spaces, which is why the expected texts run together.
  expect(card.textContent).toBe(head);
  fireEvent.click(card);
  expect(screen.getByText(whenOpen)).toBeTruthy();
  const restart = screen.getByRole<HTMLButtonElement>('button', { name: '重启' });
  expect(restart.disabled).toBe(server.status === 'connecting');
});

test('a form that is left for another view is found again as it was', async () => {
  const view = render(<McpSettingsPanel />);
  press('添加 MCP Server');
  fill('命令', 'half');
  view.unmount();
  render(<McpSettingsPanel />);
  expect(field('命令').value).toBe('half');
  // Cancelling drops what was typed, unlike leaving the view: the form opened next is empty.
  press('取消');
  press('添加 MCP Server');
  expect(field('命令').value).toBe('');
  press('取消');
});

test('a form closes once its server is stored, also while another one does not answer', async () => {
  // Stores the list but leaves the promise pending, so the form cannot be waiting for this answer
  // when it closes.
  mcpSaveServers.mockImplementation((servers) => {
    stored = servers;
    return new Promise(() => {});
  });
  render(<McpSettingsPanel />);
  await screen.findAllByText('已连接');
  press('添加 MCP Server');
  fill('服务器名称', 'c');
  fill('命令', 'npx');
  press('添加');
  await screen.findByRole('button', { name: '添加 MCP Server' });
  expect(stored.map(({ name }) => name)).toEqual(['a', 'b', 'c']);
  cleanup();

  render(<McpSettingsPanel />);
  await screen.findAllByText('已连接');
  press('编辑');
  await screen.findByText('编辑: a');
  fill('参数', 'typed');
  cleanup(); // another view
  render(<McpSettingsPanel />);
  await screen.findByText('编辑: a');
  // Takes away 'a' while its form is open, leaving 'b' and 'c'. Saving then appends it, which is
  // why the last entry is checked.
  stored = stored.slice(1); // removed meanwhile
  press('保存');
  await screen.findByRole('button', { name: '添加 MCP Server' });
  expect(stored.at(-1)).toMatchObject({ name: 'a', args: ['typed'] });
});

test('changes are made to the list as it is stored, and what failed can be tried again', async () => {
  render(<McpSettingsPanel />);
  await screen.findAllByText('已连接');
  // Assigned without a message to the panel. A save built from the list on screen would lose 'c'.
  stored = [...stored, config('c')]; // not known to this screen

  press('添加 MCP Server');
  fill('服务器名称', 'a');
  fill('命令', 'uvx');
  // A status that arrives while the form is open must not reset what was typed.
  act(() => tell([info('a')]));
  // Fails one time only, so the second press reaches the normal implementation.
  mcpSaveServers.mockRejectedValueOnce(new Error('The disk is full'));
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const notice = vi.spyOn(toast, 'error');
  press('添加');
  await waitFor(() => expect(notice).toHaveBeenCalledOnce());
  await waitFor(() => expect(screen.getByRole('button', { name: '添加' })).toHaveProperty('disabled', false));
  expect(field('命令').value).toBe('uvx');
  press('添加');
  await screen.findByRole('button', { name: '添加 MCP Server' });
  // The new 'a' takes the place of the old one and stands at the end, and 'c' is still there.
  expect(stored.map(({ name, command }) => `${name} ${command}`)).toEqual(['b npx', 'c npx', 'a uvx']);

  press('编辑', 0);
  await screen.findByText('编辑: b');
  // Opens 'c' without saving 'b', so the form changes over to the other server.
  press('编辑', 1);
  await screen.findByText('编辑: c');
  fill('命令', 'node');
  press('保存');
  await screen.findByRole('button', { name: '添加 MCP Server' });
  press('移除', 0);
  // The edit has kept its place: the commands were npx, node and uvx, and removing the first
  // leaves two.
  await waitFor(() => expect(stored.map(({ command }) => command)).toEqual(['node', 'uvx']));
});

test('a server that was removed by mistake comes back with its keys', async () => {
  const notice = vi.spyOn(toast, 'success');
  stored[0]!.env = { TOKEN: 'secret' };
  // Copies the list but not the servers in it, so before[0] carries the environment set above.
  const before = [...stored];
  render(<McpSettingsPanel />);
  await screen.findAllByText('已连接');
  press('移除');
  await waitFor(() => expect(notice).toHaveBeenCalledOnce());
  expect(stored).toEqual([before[1]]);
  // No Toaster is rendered here, so the test takes the action from the call and runs it itself.
  const undo = notice.mock.calls[0]?.[1]?.action as unknown as { onClick: () => void };
  undo.onClick();
  // The server returns at the end of the list, not at its old place, with its environment
  // complete.
  await waitFor(() => expect(stored).toEqual([before[1], before[0]]));
});
