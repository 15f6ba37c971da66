import {
  ChartColumn,
  FilePenLine,
  FileText,
  FolderOpen,
  Image,
  type LucideIcon,
  Rocket,
  Search,
  SquareTerminal,
  Volume2,
} from 'lucide-react';

interface ToolLook {
  icon: LucideIcon;
  label: string;
}

/** Icons and labels of known tools; any other tool is shown by its name. */
export const TOOL_CONFIG: ReadonlyMap<string, ToolLook> = new Map([
  ['query_vault_db', { icon: Search, label: '查询分析库' }],
  ['read_note_content', { icon: FileText, label: '读取笔记' }],
  ['bash', { icon: SquareTerminal, label: '执行命令' }],
  ['write_file', { icon: FilePenLine, label: '写入文件' }],
  ['edit_file', { icon: FilePenLine, label: '编辑文件' }],
  ['list_files', { icon: FolderOpen, label: '浏览目录' }],
  ['render_chart', { icon: ChartColumn, label: '渲染图表' }],
  ['text_to_speech', { icon: Volume2, label: '语音合成' }],
  ['generate_image', { icon: Image, label: '生成图片' }],
  ['web_search', { icon: Search, label: '搜索网络' }],
  ['fetch_url', { icon: FileText, label: '获取网页' }],
  ['spawn_subagent', { icon: Rocket, label: '派送 Agent' }],
]);

export const getToolLook = (name: string): ToolLook => TOOL_CONFIG.get(name) ?? { icon: Search, label: name };
