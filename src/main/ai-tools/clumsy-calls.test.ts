/*
 * Calls agent tools with arguments that are missing, misnamed, null, of the wrong kind or huge,
 * all derived from a table with one good call per tool. The vault and the tools are set up once
 * and shared by the tests, so what one call changes is still there for the next. Around a call the
 * files on disk are compared, and its answer is measured for several sizes of context window.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

import type { TObject } from 'typebox';
import { beforeAll, expect, test } from 'vitest';

import { fitArguments } from '../../platform/agent';
import { BUILT_IN_TOOLS } from '../../shared/built-in-tools';
import { parseRecord } from '../../shared/values';
import { mcpToolToAgentTool } from '../mcp/mcp-tools';
import { maxTokensOf } from '../model/token-cost';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setConfig } from '../settings/config-store';
import { limitResultsFor, maxResultTokens } from '../tool-results/limit-tool-result';
import { setVaultPath } from '../vault/current-vault';
import { getAgentTools } from './agent-tools';
import type { AgentTool } from './define-tool';
import { generateImageTool } from './generate-image-tool';
import { memoryDrillTool, saveMemoryTool } from './memory-tools';
import { queryVaultDbTool } from './query-vault-db-tool';
import { readNoteContentTool } from './read-note-tool';
import { webSearchTool } from './web-search-tool';

/** Calls as the tools expect them. */
const CALLS: Record<string, Record<string, unknown>> = {
  query_vault_db: { sql: 'SELECT 1', limit: 5 },
  read_note_content: { path: 'a.md' },
  memory_drill: { entry_id: 'x' },
  save_memory: { content: 'The user likes tea' },
  generate_image: { prompt: 'a tree' },
  web_search: { query: 'tea', request: { url: 'x' } },
  text_to_speech: { text: 'Hello' },
  fetch_url: { url: 'x' },
  write_file: { path: 'a.md', content: 'new' },
  edit_file: { path: 'a.md', old_string: 'one', new_string: 'two', replace_all: true },
  list_files: { path: '.', recursive: true, glob: '*.md' },
  glob: { pattern: '**/*.md', path: '.' },
  grep: { pattern: 'one', path: '.', glob: '**/*', caseInsensitive: true, maxResults: 5 },
  bash: { command: 'echo hi', timeout: 5, cwd: '.' },
  check_task: { task_id: 'x', block: false },
  list_skills: {},
  load_skill: { skillId: 'tidy' },
  create_skill: { name: 'new', description: 'd', content: 'c', tags: ['t'], level: 'project' },
  update_skill: { skillId: 'tidy', content: 'c' },
  snapshot_skill: { skillId: 'tidy' },
  delete_skill: { skillId: 'tidy' },
  create_canvas: { title: 'T', content: 'c', identifier: 'paper' },
  read_canvas: { identifier: 'paper' },
  update_canvas: { identifier: 'paper', content: 'c' },
  publish_canvas: { identifier: 'paper', targetFolder: 'Out' },
  create_deliverable: { type: 'document', title: 'T', source: 'inline', content: 'c' },
  capture_url: { url: 'x' },
  render_chart: { option: '{"series":[]}' },
  ask_user: { type: 'confirm', title: 'Sure?' },
  set_project: { project: 'inbox', reason: 'r' },
  set_session_title: { title: 'T', reason: 'r' },
  create_goal: { description: 'd' },
  spawn_subagent: { description: 'd', prompt: 'p' },
  mcp__files__save: { name: 'b.md', text: 'new', tries: 1 },
};

/**
 * Filled in by beforeAll. The server tool below reads it only when it is called, so it can be
 * declared before the folder exists.
 */
let vault = '';
let tools: AgentTool[] = [];
const CONTEXT_WINDOWS = [8000, 32_000, 128_000, 1_000_000];

/** A tool of a server, which writes whatever it is sent. */
const fromServer = mcpToolToAgentTool(
  {
    name: 'mcp__files__save',
    originalName: 'save',
    serverName: 'files',
    description: 'Saves a file.',
    inputSchema: {
      type: 'object',
      properties: { name: { type: 'string' }, text: { type: 'string' }, tries: { type: 'integer' } },
      required: ['name', 'text'],
    },
    enabled: true,
  },
  async (_name, { name, text }) => {
    // Checks nothing itself: a call without text would leave a file with the word "undefined" if
    // it were not refused before it gets here.
    writeFileSync(join(vault, String(name)), String(text));
    return { content: text, isError: false };
  },
);

beforeAll(async () => {
  vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  setConfig('subagentEnabled', true);
  const session = await MarigroveSessionManager.create(vault);
  const offered = getAgentTools({
    window: { send: () => {}, sendGrowing: () => {}, isDestroyed: () => false },
    pendingHilResponses: null,
    pendingProjectConfirms: null,
    session,
    sessionKey: '',
    beforeToolCall: async () => undefined,
  });
  // Added by hand to the tools that the session offers. The first test compares sorted lists of
  // names, so a tool that is in both groups would make it fail.
  const notReady = [
    queryVaultDbTool,
    readNoteContentTool,
    memoryDrillTool,
    saveMemoryTool,
    generateImageTool,
  ];
  tools = [...offered, ...notReady, webSearchTool, fromServer];
  // Gives the calls in the table something to work on: edit_file replaces the "one" in this note,
  // and grep looks for it.
  writeFileSync(join(vault, 'a.md'), 'one');
  // Stored as "tidy", because the calls that load, update, snapshot and delete a skill use that
  // id, while the call in the table itself creates "new".
  await call('create_skill', { ...CALLS.create_skill, name: 'tidy' });
  await call('create_canvas', CALLS.create_canvas);
});

/** All files that a tool could damage, with their content. */
function snapshot(): Record<string, string> {
  // The home folder may not exist, and readdirSync would throw for it.
  const roots = [vault, homedir()].filter((root) => existsSync(root));
  // Files in folders whose path contains tool-results, backups or logs are left out, so a refused
  // call may still write there.
  const files = roots.flatMap((root) =>
    readdirSync(root, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !/tool-results|backups|logs/.test(entry.parentPath))
      .map((entry) => join(entry.parentPath, entry.name)),
  );
  // latin1 gives one character for one byte, so a change in a file that is not UTF-8 shows up too.
  return Object.fromEntries(files.map((file) => [file, readFileSync(file, 'latin1')]));
}

/** As an agent calls a tool. */
async function call(name: string, args: Record<string, unknown> = {}) {
  const tool = tools.find((one) => one.name === name);
  if (!tool) throw new Error(`No such tool: ${name}`);
  // The arguments are fitted inside the async function, so that an exception from fitArguments
  // becomes a rejection as well, and the catch below turns it into an answer.
  const execute = async () => tool.execute('call_1', fitArguments(tool, args));
  const result = await execute().catch((error: Error) => ({
    content: [{ type: 'text' as const, text: error.message }],
    failed: true,
  }));
  // Limits the same result for whichever window is asked for, so the tool runs once although its
  // answer is measured four times.
  const textFor = (contextWindow: number) =>
    limitResultsFor(contextWindow)(result, { toolCallId: '1', toolName: name, callCount: 1 })
      .content.map((block) => (block.type === 'text' ? block.text : ''))
      .join('');
  // A call counts as refused when it threw, or when its answer is JSON with an `error`. The text
  // for the largest window is used, where the least is cut away.
  return { textFor, isRefused: 'failed' in result || Boolean(parseRecord(textFor(1_000_000))?.error) };
}

/** Whether a call without this argument is no call at all. */
function isNeeded(name: string, key: string): boolean {
  const tool = tools.find((one) => one.name === name);
  // What a tool accepts goes before its declared parameters, where it states both.
  const { properties, required } = (tool?.accepts ?? tool?.parameters ?? {}) as TObject;
  // A required argument with a default may be left out, so a call without it is not expected to
  // fail.
  return (required ?? []).includes(key) && !('default' in (properties[key] ?? {}));
}

/**
 * Makes five calls for one argument, so write_file with its two gets ten. A tool without
 * arguments, such as list_skills, gets none, and its test then passes without a call.
 */
function clumsyCalls(name: string): { what: string; args: Record<string, unknown>; mustFail: boolean }[] {
  const args = CALLS[name] ?? {};
  return Object.entries(args).flatMap(([key, value]) => {
    const { [key]: _, ...others } = args;
    // Whatever is no string, be it a number, a boolean, a list or an object, is replaced by the
    // number 1e300.
    const huge = typeof value === 'string' ? 'x'.repeat(300_000) : 1e300;
    const mustFail = isNeeded(name, key);
    const takesNull = name === 'set_project'; // the inbox
    // The last two kinds may be refused or carried out. For them the test checks the length of the
    // answer, and that a refusal leaves the files alone.
    return [
      { what: `without ${key}`, args: others, mustFail },
      { what: `${key} misnamed`, args: { ...others, [`the_${key}`]: value }, mustFail },
      { what: `${key} null`, args: { ...args, [key]: null }, mustFail: mustFail && !takesNull },
      { what: `${key} of the wrong kind`, args: { ...args, [key]: { odd: [1] } }, mustFail: false },
      { what: `${key} huge`, args: { ...args, [key]: huge }, mustFail: false },
    ];
  });
}

test('every tool is called below', () => {
  // Comparing whole lists works in both directions: it finds a tool without a call here, and a
  // call whose tool no longer exists.
  expect(tools.map(({ name }) => name).toSorted()).toEqual(Object.keys(CALLS).toSorted());
  expect(Object.keys(CALLS)).toEqual(expect.arrayContaining(BUILT_IN_TOOLS.map(({ name }) => name)));
});

test.each(Object.keys(CALLS))(
  '%s refuses a call that lacks something, changes nothing then, and answers in few words',
  async (name) => {
    for (const { what, args, mustFail } of clumsyCalls(name)) {
      // Taken anew for each call, because an earlier one that was carried out may have changed
      // files.
      const before = snapshot();
      const { textFor, isRefused } = await call(name, args);
      for (const contextWindow of CONTEXT_WINDOWS) {
        // Allows a tenth more than the limit. `what` is shown on failure, since one test covers
        // many calls.
        expect(maxTokensOf(textFor(contextWindow)), what).toBeLessThan(maxResultTokens(contextWindow) * 1.1);
      }
      // There is no check for the opposite: a call that need not fail may still be refused, e.g.
      // for a huge argument.
      if (mustFail) expect(isRefused, what).toBe(true);
      if (isRefused) expect(snapshot(), what).toEqual(before);
    }
  },
);
