/*
 * Checks which tools an agent run is offered, which calls are refused or count as harmless, and
 * what the catalogue reports. The cases copy one minimal `run` and add a session where a tool
 * needs it. Settings, vault path and MCP switches are set through module-level functions, not
 * passed in, so what one case sets can reach the next. Sessions and vaults are created anew by the
 * cases that use them.
 */
import { mkdtempSync, renameSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { mcpManager } from '../mcp/mcp-manager';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setConfig, setSearchConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import {
  getAgentTools,
  getFilteredAgentTools,
  getToolCatalog,
  type ToolRun,
  unlessSwitchedOff,
  withNeededTools,
} from './agent-tools';
import { saveMemoryTool } from './memory-tools';
import { readNoteContentTool } from './read-note-tool';

/** Without index, memory and providers. */
const ALWAYS_READY = `
  text_to_speech fetch_url write_file edit_file list_files glob grep bash check_task
  list_skills load_skill create_skill update_skill snapshot_skill delete_skill
  create_canvas read_canvas update_canvas publish_canvas create_deliverable capture_url render_chart
  ask_user set_project set_session_title create_goal`
  .trim()
  .split(/\s+/);

/**
 * Has no session, so `set_session_title` is missing from its tools. Spreading it is shallow: the
 * copies share this one `Map`.
 */
const run: ToolRun = {
  window: { send: () => {}, sendGrowing: () => {}, isDestroyed: () => false },
  pendingHilResponses: new Map(),
  sessionKey: '',
  // `undefined` lets the call go ahead; a refusal is an object with `block: true` and a reason.
  beforeToolCall: async () => undefined,
};

const namesOf = (tools: { name: string }[]) => tools.map(({ name }) => name);

test.each([{ channelInfo: { platform: 'telegram', chatId: '7' } }, { scheduledJobId: 'job' }])(
  'the agent does not rename a conversation that has %o',
  async (meta) => {
    const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'tools-')));
    // Comes before the tools are requested, because the list depends on what the session holds. A
    // session without such meta does get the tool, as the next test shows.
    session.appendSessionMeta(meta);
    expect(namesOf(getAgentTools({ ...run, session }))).not.toContain('set_session_title');
  },
);

test('a run gets the tools that are ready, in their order, less those switched off', async () => {
  const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'tools-')));
  const inSession = { ...run, session, pendingProjectConfirms: new Map() };
  const names = namesOf(getAgentTools(inSession));
  // Compares the order too, not just the set of names.
  expect(names).toEqual(ALWAYS_READY);
  expect(names).toContain('set_session_title');
  expect(namesOf(getAgentTools(run))).not.toContain('set_session_title');

  // The result follows the agent's own order, not that of the pick, and drops `web_search`, which
  // is not ready.
  expect(namesOf(getFilteredAgentTools(run, ['grep', 'web_search', 'glob']))).toEqual(['glob', 'grep']);
  // A pick of which nothing is ready stays empty, whereas an empty pick, as in the next line,
  // means all tools.
  expect(getFilteredAgentTools(run, ['web_search'])).toEqual([]);
  expect(namesOf(getFilteredAgentTools(inSession, []))).toEqual(names);

  setConfig('disabledBuiltinTools', ['grep', 'spawn_subagent']); // the latter has a setting of its own
  setConfig('subagentEnabled', true);
  const others = names.filter((name) => name !== 'grep');
  expect(namesOf(getAgentTools(inSession))).toEqual([...others, 'spawn_subagent']);
});

test('a tool that is switched off during a run is refused from its next call on', async () => {
  // The wrapped check allows everything, so each refusal below comes from the wrapper.
  const allow = unlessSwitchedOff(async () => undefined);
  // Passes the first tool whatever the name is, so the differing answers below can only follow
  // from `name`.
  const call = (name: string) => allow({ id: '1', name, args: {}, tool: getAgentTools(run)[0]! });
  setConfig('disabledBuiltinTools', []);
  setConfig('subagentEnabled', true);
  // One name for each kind of switch: the list of disabled tools, the subagent setting and the MCP
  // manager. `glob` stays on as the control.
  const names = ['grep', 'spawn_subagent', 'mcp__notes__delete', 'glob'];
  expect(await Promise.all(names.map(call))).toEqual(names.map(() => undefined));
  setConfig('disabledBuiltinTools', ['grep']);
  setConfig('subagentEnabled', false);
  mcpManager.toggleTool('mcp__notes__delete', false);
  const refused = { block: true, reason: 'The user has switched this tool off. Go on without it.' };
  // Uses the same `allow` as before the switches changed, which shows that they are read at each
  // call and not when the check is wrapped.
  expect(await Promise.all(names.map(call))).toEqual([refused, refused, refused, undefined]);
});

test.each<[name: string, args: Record<string, unknown>, isHarmless: boolean]>([
  ['read_note_content', { path: 'Tea.md' }, true],
  ['set_session_title', { title: 'Tea' }, true],
  ['bash', { command: 'ls | head' }, true],
  ['bash', { command: 'find .' }, false],
  ['write_file', { path: 'Garden/Tea.md', content: 'Green' }, true],
  ['write_file', { path: 'json.py' }, false],
  ['write_file', { path: '~/Tea.md' }, false],
  ['write_file', { path: 'Garden/../../Tea.md' }, true], // which the tool refuses
  ['write_file', { path: '.marigrove/skills/tea/SKILL.md' }, false],
  ['write_file', { path: 'Linked/skills/tea/SKILL.md' }, false],
  ['edit_file', { path: '1. Project/House/MOC.md' }, false],
  ['edit_file', { path: '🧠 Memory/fact/a.md' }, false],
  ['create_canvas', { title: 'Tea' }, true],
  ['create_canvas', { title: 'MOC' }, false],
  ['publish_canvas', { identifier: 'tea' }, true],
  ['publish_canvas', { identifier: 'tea', targetFolder: '/🧠 Memory/fact' }, false],
  ['fetch_url', { url: 'https://a.b/tea' }, true],
  ['fetch_url', { url: 'https://a.b/tea', request: { url: '', headers: {} } }, true],
  ['fetch_url', { url: 'https://a.b/tea', request: { url: 'https://c.d' } }, false],
  ['capture_url', { url: 'https://a.b/coffee' }, false],
  ['save_memory', { content: 'Pays by card' }, false],
  ['spawn_subagent', { prompt: 'Buy tea' }, false],
  ['create_goal', { description: 'Buy tea' }, false],
  ['create_skill', { name: 'tea' }, false],
])(
  'that a model may make a call of %s %j unasked which it wrote as text is %j',
  async (name, args, isHarmless) => {
    const vault = makeVault({ 'Tea.md': '', '.marigrove/skills/tea/SKILL.md': '' });
    setVaultPath(vault);
    // Gives the skills folder a second name, so `Linked/skills/tea/SKILL.md` must be judged by
    // where it leads and not by how it is spelled.
    symlinkSync(join(vault, '.marigrove'), join(vault, 'Linked'));
    setConfig('subagentEnabled', true);
    const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'tools-')));
    // Adds two tools by hand, because a run without index and memory does not list them.
    const tools = [...getAgentTools({ ...run, session }), readNoteContentTool, saveMemoryTool];
    const tool = tools.find((one) => one.name === name);
    // Without this check a misspelled or missing tool would end up as `false` in the next line and
    // pass every row that expects `false`.
    expect(tool).toBeDefined();
    // A tool without `isHarmless` counts as not harmless. The second argument is the text around
    // the call; it contains the address ending in `tea`, but not the one ending in `coffee`.
    expect((await tool?.isHarmless?.(args, 'Save https://a.b/tea')) ?? false).toBe(isHarmless);
  },
);

test('the agent finds the notes that a person has moved right before the question', async () => {
  const vault = makeVault({ 'Old/tea.md': '' });
  setVaultPath(vault);
  // Indexes the note under `Old` first, so that the move below leaves the index out of date.
  await initVaultIndexer();
  onTestFinished(closeVaultIndexer);
  renameSync(join(vault, 'Old'), join(vault, 'New'));
  // Looked up only after the index is open, since a run without one does not offer this tool.
  const query = getAgentTools(run).find(({ name }) => name === 'query_vault_db');
  const { content } = (await query?.execute('1', { sql: 'SELECT path FROM notes' })) ?? {};
  // Nothing waits between the move and the query, so `New/tea.md` shows that the query itself sees
  // the current paths.
  expect(content).toEqual([{ type: 'text', text: '{"rows":[{"path":"New/tea.md"}],"rowCount":1}' }]);
});

test.each([
  [undefined, []],
  [
    ['fetch_url', 'mcp__a__b'],
    ['fetch_url', 'mcp__a__b'],
  ],
  [['web_search'], ['web_search', 'load_skill']],
  [['grep', 'load_skill'], []], // the skill may use any tool, and an empty list means all
])('the picked tools %j bring along what they need', (picked, needed) => {
  // `web_search` brings `load_skill` along, while `fetch_url` and the MCP tool bring nothing.
  expect(withNeededTools(picked)).toEqual(needed);
});

test('the catalogue tells which tools could be used', () => {
  setConfig('subagentEnabled', false);
  // A function rather than a value, so that the catalogue is read again after the settings change.
  const unavailable = () =>
    getToolCatalog()
      .filter(({ isAvailable }) => !isAvailable)
      .map(({ name }) => name);
  const missing = 'query_vault_db read_note_content memory_drill save_memory web_search generate_image'.split(
    ' ',
  );
  expect(getToolCatalog()).toHaveLength(32);
  expect(unavailable()).toEqual([...missing, 'spawn_subagent']);

  setConfig('subagentEnabled', true);
  const provider = { id: 'exa', name: 'Exa', providerType: 'exa', baseURL: '', apiKey: 'k' } as const;
  setSearchConfig({ providers: [{ ...provider, enabled: true, isDefault: true }], defaultProviderId: 'exa' });
  // One enabled default provider makes `web_search` available, and the setting does the same for
  // `spawn_subagent`; the other five stay unavailable.
  expect(unavailable()).toEqual(missing.filter((name) => name !== 'web_search'));
});
