/*
 * Tests the settings panel for MCP servers against a played window.api. The variable stored stands
 * for the saved configuration: the panel reads it through mcpGetConfig, and mcpSaveServers
 * replaces it as a whole, so the tests can look at it or change it behind the panel's back. A
 * status message is sent by calling tell, which holds the listener that the panel registered. Both
 * are shared by the tests, and the list is set anew before each one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import type { McpServerConfig, McpServerInfo } from '../../../shared/types/mcp';
import { McpSettingsPanel } from './McpSettingsPanel';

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
 * The display name is empty by default, so a card falls back to the name: info('a') is headed "a",
 * and with the display name "A" it is headed "A".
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
 * Set once the panel has subscribed, so a test must render before it calls this.
 */
let tell: (servers: McpServerInfo[]) => void;
const mcpSaveServers = vi.fn<(servers: McpServerConfig[]) => Promise<McpServerInfo[]>>();

beforeEach(() => {
  // Set again for each test, because one of them puts in an implementation that does not settle.
  mcpSaveServers.mockImplementation(async (servers) => {
    stored = servers;
    return servers.map(({ name }) => info(name));
  });
  stored = ['a', 'b'].map(config);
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
 * Buttons of the same name are counted in the order of the page, so press('Edit', 1) is the second
 * card. A string must match the whole name: "Add" does not find "Add MCP Server".
 */
const press = (name: string, index = 0) => fireEvent.click(screen.getAllByRole('button', { name })[index]!);
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const fill = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });

// The text of a card is compared without gaps between its elements: name, status and details run
// together, as in "a" + "Connected" + "HTTP".
test.each<[Partial<McpServerInfo>, string, string]>([
  [{ transport: 'http' }, 'aConnectedHTTP', 'This server offers no tools'],
  [
    { status: 'connecting', displayName: 'A' },
    'AConnecting...Local process',
    'Its tools appear here once it is connected',
  ],
  [
    { status: 'connecting', isInstalling: true },
    'aConnecting...Local process · Still being installed, which can take some minutes',
    'Its tools appear here once it is connected',
  ],
  [
    { status: 'error', transport: 'sse' },
    'aConnection failedSSE',
    'Its tools appear here once it is connected',
  ],
  [{ status: 'error', reason: 'Not found' }, 'aConnection failedLocal process · Not found', 'Not found'],
  [
    { status: 'disconnected', toolCount: 3 },
    'aDisconnectedLocal process · 3 tools',
    'Its tools appear here once it is connected',
  ],
])('the card of a server %j', async (server, head, whenOpen) => {
  render(<McpSettingsPanel />);
  await screen.findAllByText('Connected');
  // The message replaces the two servers by one. The next query needs this, as getByRole throws
  // when two closed cards match.
  act(() => tell([info('a', server)]));
  const card = screen.getByRole('button', { expanded: false });
  expect(card.textContent).toBe(head);
  fireEvent.click(card);
  expect(screen.getByText(whenOpen)).toBeTruthy();
  const restart = screen.getByRole<HTMLButtonElement>('button', { name: 'Restart' });
  expect(restart.disabled).toBe(server.status === 'connecting');
});

test('a form closes once its server is stored, also while another one does not answer', async () => {
  // The list is stored at once, but the answer does not come. The form must therefore close on
  // something other than this promise.
  mcpSaveServers.mockImplementation((servers) => {
    stored = servers;
    return new Promise(() => {});
  });
  render(<McpSettingsPanel />);
  await screen.findAllByText('Connected');
  press('Add MCP Server');
  fill('Server name', 'c');
  fill('Command', 'npx');
  press('Add');
  await screen.findByRole('button', { name: 'Add MCP Server' });
  expect(stored.map(({ name }) => name)).toEqual(['a', 'b', 'c']);
  cleanup();

  // A fresh panel starts from a, b and c, so the first "Edit" belongs to a.
  render(<McpSettingsPanel />);
  await screen.findAllByText('Connected');
  press('Edit');
  await screen.findByText('Edit: a');
  fill('Arguments', 'typed');
  stored = stored.slice(1); // removed meanwhile
  press('Save');
  await screen.findByRole('button', { name: 'Add MCP Server' });
  // With a gone, the list is b, c when "Save" is pressed. The edited server is added again at its
  // end.
  expect(stored.at(-1)).toMatchObject({ name: 'a', args: ['typed'] });
});

test('changes are made to the list as it is stored, and what failed can be tried again', async () => {
  render(<McpSettingsPanel />);
  await screen.findAllByText('Connected');
  stored = [...stored, config('c')]; // not known to this screen

  press('Add MCP Server');
  fill('Server name', 'a');
  fill('Command', 'uvx');
  // A status message that arrives while the form is open must not clear what was typed.
  act(() => tell([info('a')]));
  mcpSaveServers.mockRejectedValueOnce(new Error('The disk is full'));
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const notice = vi.spyOn(toast, 'error');
  press('Add');
  await waitFor(() => expect(notice).toHaveBeenCalledOnce());
  // The button is disabled while saving, and a click on it would be lost before it is enabled
  // again.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Add' })).toHaveProperty('disabled', false));
  expect(field('Command').value).toBe('uvx');
  press('Add');
  await screen.findByRole('button', { name: 'Add MCP Server' });
  // The new a takes the place of the old one and moves to the end, while c survives although the
  // panel had not heard of it.
  expect(stored.map(({ name, command }) => `${name} ${command}`)).toEqual(['b npx', 'c npx', 'a uvx']);

  press('Edit', 0);
  await screen.findByText('Edit: b');
  // Pressed while the form for b is open: the form must switch to c and take over its fields.
  press('Edit', 1);
  await screen.findByText('Edit: c');
  fill('Command', 'node');
  press('Save');
  await screen.findByRole('button', { name: 'Add MCP Server' });
  press('Remove', 0);
  // The list was b npx, c node, a uvx. Removing the first card leaves the commands of c and a.
  await waitFor(() => expect(stored.map(({ command }) => command)).toEqual(['node', 'uvx']));
});

test('a server that was removed by mistake comes back with its keys', async () => {
  const notice = vi.spyOn(toast, 'success');
  stored[0]!.env = { TOKEN: 'secret' };
  const before = [...stored];
  render(<McpSettingsPanel />);
  await screen.findAllByText('Connected');
  press('Remove');
  await waitFor(() => expect(notice).toHaveBeenCalledOnce());
  expect(stored).toEqual([before[1]]);
  // The action of a toast may also be a React node by its type, hence the cast to reach onClick.
  const undo = notice.mock.calls[0]?.[1]?.action as unknown as { onClick: () => void };
  undo.onClick();
  // The server returns with its env, but at the end of the list and not in its old place.
  await waitFor(() => expect(stored).toEqual([before[1], before[0]]));
});

test('a new server that takes the name of another one can be taken back', async () => {
  // Calls that the spy recorded in an earlier test would break the count of one below.
  const notice = vi.spyOn(toast, 'success').mockClear();
  stored[0]!.env = { TOKEN: 'secret' };
  const before = [...stored];
  render(<McpSettingsPanel />);
  press('Add MCP Server');
  fill('Server name', 'a');
  fill('Command', 'uvx');
  press('Add');
  await waitFor(() => expect(notice).toHaveBeenCalledOnce());
  const undo = notice.mock.calls[0]?.[1]?.action as unknown as { onClick: () => void };
  undo.onClick();
  // Adding left b and the new a. Undo puts the old a with its key in place of the new one.
  await waitFor(() => expect(stored).toEqual([before[1], before[0]]));
});
