/*
 * Holds the names, labels and descriptions of the built-in tools, grouped by category. Each group
 * is written as short rows, which rowsOf turns into entries, and the groups are spread into one
 * flat list in the order they stand here. The type leaves out isAvailable, so an entry says
 * nothing about whether its tool can be used at the moment.
 */
import type { ToolCatalogEntry } from '../../shared/types/chat';

/**
 * All three are strings, so the compiler does not notice a label and a description that are
 * swapped.
 */
type Row = [name: string, label: string, description: string];

/**
 * Stamps the category on each row: ['glob', '文件名搜索', …] under 'file' becomes { name: 'glob',
 * label: '文件名搜索', …, category: 'file' }. A category unknown to ToolCatalogEntry does not compile.
 */
const rowsOf = (category: ToolCatalogEntry['category'], rows: Row[]) =>
  rows.map(([name, label, description]) => ({ name, label, description, category }));

/** The built-in tools as people see them: what is not listed can neither be picked nor switched off. */
export const TOOL_CATALOG_ENTRIES: readonly Omit<ToolCatalogEntry, 'isAvailable'>[] = [
  ...rowsOf('vault', [
    ['query_vault_db', '查询知识库', 'SQL 查询知识库分析数据库'],
    ['read_note_content', '读取笔记', '读取笔记 Markdown 内容'],
    ['memory_drill', '深挖记忆', '按 entryId 取召回记忆的完整内容（渐进披露 L2）'],
    ['save_memory', '记住', '把值得长期记的事实/偏好/决策写入记忆'],
  ]),
  ...rowsOf('file', [
    ['write_file', '写入文件', '创建或覆盖文件'],
    ['edit_file', '编辑文件', '精确字符串替换编辑文件'],
    ['list_files', '列出文件', '列出 Vault 文件'],
    ['glob', '文件名搜索', '按 glob 模式搜索 vault 文件路径'],
    ['grep', '内容搜索', '按正则搜索 vault 文件内容'],
  ]),
  ...rowsOf('web', [
    ['web_search', '网络搜索', '网络搜索'],
    ['fetch_url', '获取网页', '获取网页内容为 Markdown'],
    ['capture_url', '捕获网页', '捕获网页到 Inbox'],
  ]),
  ...rowsOf('media', [
    ['generate_image', '生成图片', 'AI 图片生成'],
    ['text_to_speech', '文字转语音', '文字转语音'],
    ['render_chart', '渲染图表', 'ECharts 图表验证'],
  ]),
  ...rowsOf('agent', [
    ['spawn_subagent', '派送子代理', '派送子代理并行执行'],
    ['bash', '执行命令', '执行 Shell 命令'],
    ['check_task', '检查任务', '检查后台任务状态'],
  ]),
  ...rowsOf('canvas', [
    ['create_canvas', '创建画布', '创建 AI 交付面板'],
    ['read_canvas', '读取画布', '读取交付面板内容'],
    ['update_canvas', '更新画布', '更新交付面板'],
    ['publish_canvas', '发布画布', '发布交付面板到 Vault'],
  ]),
  ...rowsOf('system', [
    ['create_deliverable', '创建交付物', '声明可交付内容'],
    ['ask_user', '询问用户', '询问用户（HIL）'],
    ['set_session_title', '设置标题', '设置对话标题'],
    ['set_project', '设置项目', '切换对话所属 Project'],
    ['create_goal', '设定目标', '为当前会话设定驱动目标'],
  ]),
  ...rowsOf('skill', [
    ['load_skill', '加载技能', '加载技能'],
    ['list_skills', '列出技能', '列出技能'],
    ['create_skill', '创建技能', '创建技能'],
    ['update_skill', '更新技能', '更新技能'],
    ['delete_skill', '删除技能', '删除技能'],
  ]),
];
