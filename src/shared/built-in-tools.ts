/*
 * Describes the agent's built-in tools as plain data: their names, the words people read, their
 * group, what they depend on and which other tools accompany them. Nothing here runs a tool.
 * Lookups by name go through a map that is built from the table once, when the module loads. Tools
 * refer to each other by name, as plain strings that the compiler does not check, so a renamed or
 * removed tool has to be followed up by hand in each list that mentions it.
 */
import type { ToolCatalogEntry } from './types/chat';
import type { Language } from './types/settings';

/** What some tools depend on: another setting, or a database that has to be open. */
export type ToolService = 'noteIndex' | 'memory' | 'images' | 'search' | 'inbox' | 'subagents';

/** A built-in tool of the agent as people see it. */
export interface BuiltInTool {
  /**
   * The key of the lookup, and the string used in `along`. It must be unique: of two entries with
   * the same name, the map would keep the later one, while the table would still hold both. The
   * stored list of switched-off tools consists of names as well, so after a rename the former name
   * in that list no longer matches the tool.
   */
  name: string;
  /**
   * Shares its type with the catalog, so a group unknown there does not compile here. It implies
   * nothing about the other fields: `query_vault_db` and `save_memory` are both 'vault' but depend
   * on different services, and 'skill' contains core tools such as `load_skill` beside
   * `delete_skill`, which is not one.
   */
  category: ToolCatalogEntry['category'];
  /**
   * The short name for people, such as "Find files" for `glob`. Both languages are required, so an
   * entry without one of them does not compile.
   */
  label: Record<Language, string>;
  /**
   * One short phrase per language. The two are worded separately and need not match: the Chinese
   * text of `memory_drill` mentions an entry id that the English one leaves out. A change of what
   * a tool does has to be made in both.
   */
  description: Record<Language, string>;
  /** Without it, the tool is not available. */
  service?: ToolService;
  /** The tools that have to come along when a person picks this one for a message. */
  along?: readonly string[] | 'any';
  /** It cannot be switched off. */
  isCore?: true;
}

/**
 * Accompanies both `write_file` and `edit_file`, so that a file can be found and read before it is
 * changed. Picking only `edit_file` thus asks for three tools: itself, `glob` and
 * `read_note_content`. The latter names `glob` as its own companion, which is already in this
 * list, so the list is complete even without following companions further. Note that
 * `read_note_content` depends on 'noteIndex', while the two writing tools name no service.
 */
const FIND_AND_READ = ['glob', 'read_note_content'];

/** The table of the built-in tools. One that is not listed can neither be picked nor switched off. */
export const BUILT_IN_TOOLS: readonly BuiltInTool[] = [
  {
    name: 'query_vault_db',
    category: 'vault',
    label: { en: 'Query vault', zh: '查询知识库' },
    description: { en: "Queries the vault's index with SQL", zh: 'SQL 查询知识库分析数据库' },
    service: 'noteIndex',
  },
  {
    name: 'read_note_content',
    category: 'vault',
    label: { en: 'Read note', zh: '读取笔记' },
    description: { en: 'Reads the Markdown of a note', zh: '读取笔记 Markdown 内容' },
    service: 'noteIndex',
    along: ['glob'],
  },
  {
    name: 'memory_drill',
    category: 'vault',
    label: { en: 'Read memory', zh: '深挖记忆' },
    description: {
      en: 'Reads the full text of a recalled memory',
      zh: '按 entryId 取召回记忆的完整内容（渐进披露 L2）',
    },
    service: 'memory',
  },
  {
    name: 'save_memory',
    category: 'vault',
    label: { en: 'Remember', zh: '记住' },
    description: {
      en: 'Stores lasting facts, preferences and decisions as memories',
      zh: '把值得长期记的事实/偏好/决策写入记忆',
    },
    service: 'memory',
  },
  {
    name: 'write_file',
    category: 'file',
    label: { en: 'Write file', zh: '写入文件' },
    description: { en: 'Creates or overwrites a file', zh: '创建或覆盖文件' },
    along: FIND_AND_READ,
  },
  {
    name: 'edit_file',
    category: 'file',
    label: { en: 'Edit file', zh: '编辑文件' },
    description: { en: 'Replaces an exact piece of text in a file', zh: '精确字符串替换编辑文件' },
    along: FIND_AND_READ,
  },
  {
    name: 'list_files',
    category: 'file',
    label: { en: 'List files', zh: '列出文件' },
    description: { en: 'Lists the files of the vault', zh: '列出 Vault 文件' },
  },
  {
    name: 'glob',
    category: 'file',
    label: { en: 'Find files', zh: '文件名搜索' },
    description: {
      en: 'Finds files of the vault by a pattern such as *.md',
      zh: '按 glob 模式搜索 vault 文件路径',
    },
  },
  {
    name: 'grep',
    category: 'file',
    label: { en: 'Search in files', zh: '内容搜索' },
    description: {
      en: 'Searches the text of files with a regular expression',
      zh: '按正则搜索 vault 文件内容',
    },
  },
  {
    name: 'web_search',
    category: 'web',
    label: { en: 'Search the web', zh: '网络搜索' },
    description: { en: 'Searches the web', zh: '网络搜索' },
    service: 'search',
    along: ['load_skill'],
  },
  {
    name: 'fetch_url',
    category: 'web',
    label: { en: 'Read web page', zh: '获取网页' },
    description: { en: 'Reads a web page as Markdown', zh: '获取网页内容为 Markdown' },
  },
  {
    name: 'capture_url',
    category: 'web',
    label: { en: 'Capture web page', zh: '捕获网页' },
    description: { en: 'Saves a web page to the Inbox', zh: '捕获网页到 Inbox' },
    service: 'inbox',
  },
  {
    name: 'generate_image',
    category: 'media',
    label: { en: 'Generate image', zh: '生成图片' },
    description: { en: 'Generates images with AI', zh: 'AI 图片生成' },
    service: 'images',
    along: ['load_skill'],
  },
  {
    name: 'text_to_speech',
    category: 'media',
    label: { en: 'Text to speech', zh: '文字转语音' },
    description: { en: 'Turns text into an audio file', zh: '文字转语音' },
  },
  {
    name: 'render_chart',
    category: 'media',
    label: { en: 'Draw chart', zh: '渲染图表' },
    description: { en: 'Checks an ECharts chart before it is drawn', zh: 'ECharts 图表验证' },
  },
  {
    name: 'spawn_subagent',
    category: 'agent',
    label: { en: 'Start sub-agent', zh: '派送子代理' },
    description: { en: 'Starts sub-agents that work in parallel', zh: '派送子代理并行执行' },
    service: 'subagents',
  },
  {
    name: 'bash',
    category: 'agent',
    label: { en: 'Run command', zh: '执行命令' },
    description: { en: 'Runs a shell command', zh: '执行 Shell 命令' },
    along: ['check_task'],
  },
  {
    name: 'check_task',
    category: 'agent',
    label: { en: 'Check background command', zh: '检查任务' },
    description: { en: 'Checks on a command that runs in the background', zh: '检查后台任务状态' },
  },
  {
    name: 'create_canvas',
    category: 'canvas',
    label: { en: 'Create canvas', zh: '创建画布' },
    description: { en: 'Creates a canvas for a longer text', zh: '创建 AI 交付面板' },
  },
  {
    name: 'read_canvas',
    category: 'canvas',
    label: { en: 'Read canvas', zh: '读取画布' },
    description: { en: 'Reads a canvas', zh: '读取交付面板内容' },
  },
  {
    name: 'update_canvas',
    category: 'canvas',
    label: { en: 'Update canvas', zh: '更新画布' },
    description: { en: 'Changes a canvas', zh: '更新交付面板' },
    along: ['read_canvas'],
  },
  {
    name: 'publish_canvas',
    category: 'canvas',
    label: { en: 'Publish canvas', zh: '发布画布' },
    description: { en: 'Saves a canvas as a note of the vault', zh: '发布交付面板到 Vault' },
  },
  {
    name: 'create_deliverable',
    category: 'system',
    label: { en: 'Create output', zh: '创建交付物' },
    description: { en: 'Marks something as an output of the conversation', zh: '声明可交付内容' },
    isCore: true,
  },
  {
    name: 'ask_user',
    category: 'system',
    label: { en: 'Ask a question', zh: '询问用户' },
    description: { en: 'Asks you a question and waits for the answer', zh: '询问用户（HIL）' },
    isCore: true,
  },
  {
    name: 'set_session_title',
    category: 'system',
    label: { en: 'Set title', zh: '设置标题' },
    description: { en: 'Names the conversation', zh: '设置对话标题' },
    isCore: true,
  },
  {
    name: 'set_project',
    category: 'system',
    label: { en: 'Set project', zh: '设置项目' },
    description: { en: 'Moves the conversation to another project', zh: '切换对话所属 Project' },
    isCore: true,
  },
  {
    name: 'create_goal',
    category: 'system',
    label: { en: 'Set a goal', zh: '设定目标' },
    description: { en: 'Sets the goal that the conversation works towards', zh: '为当前会话设定驱动目标' },
    along: 'any',
    isCore: true,
  },
  {
    name: 'load_skill',
    category: 'skill',
    label: { en: 'Load skill', zh: '加载技能' },
    description: { en: 'Loads a skill', zh: '加载技能' },
    along: 'any',
    isCore: true,
  },
  {
    name: 'list_skills',
    category: 'skill',
    label: { en: 'List skills', zh: '列出技能' },
    description: { en: 'Lists the skills', zh: '列出技能' },
    isCore: true,
  },
  {
    name: 'create_skill',
    category: 'skill',
    label: { en: 'Create skill', zh: '创建技能' },
    description: { en: 'Creates a skill', zh: '创建技能' },
  },
  {
    name: 'update_skill',
    category: 'skill',
    label: { en: 'Update skill', zh: '更新技能' },
    description: { en: 'Changes a skill', zh: '更新技能' },
    along: ['load_skill'],
  },
  {
    name: 'delete_skill',
    category: 'skill',
    label: { en: 'Delete skill', zh: '删除技能' },
    description: { en: 'Deletes a skill', zh: '删除技能' },
  },
];

/**
 * Holds the same objects as the table, not copies, and is not rebuilt: an entry added to the table
 * after loading would not be found. As a Map it has no inherited keys, so a name such as
 * 'constructor' finds nothing.
 */
const byName = new Map(BUILT_IN_TOOLS.map((tool) => [tool.name, tool]));

/**
 * The name must match exactly: 'glob' finds its entry, 'Glob' does not. Callers have to expect
 * undefined, which is the answer for each name outside the table. The result is the shared entry
 * itself, so changing it would change the tool for everyone who looks it up.
 */
export const findTool = (name: string): BuiltInTool | undefined => byName.get(name);
