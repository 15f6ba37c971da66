/*
 * Gives a tool card its icon and label from the name of the tool. The icon comes from the map here
 * and the label from the list of built-in tools, so the two lookups can miss independently: an
 * unknown name gets the search icon and is its own label.
 */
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

import { findTool } from '../../../../../shared/built-in-tools';
import type { Language } from '../../../../../shared/types/settings';

/**
 * The keys must equal the names in the calls exactly; a misspelt one raises no error but falls
 * back to the search icon.
 */
export const TOOL_ICONS: ReadonlyMap<string, LucideIcon> = new Map([
  ['query_vault_db', Search],
  ['read_note_content', FileText],
  ['bash', SquareTerminal],
  ['write_file', FilePenLine],
  ['edit_file', FilePenLine],
  ['list_files', FolderOpen],
  ['render_chart', ChartColumn],
  ['text_to_speech', Volume2],
  ['generate_image', Image],
  ['web_search', Search],
  ['fetch_url', FileText],
  ['spawn_subagent', Rocket],
]);

/** How a card shows a tool; one of an MCP server by the name that the agent calls. */
export const getToolLook = (name: string, language: Language): { icon: LucideIcon; label: string } => ({
  icon: TOOL_ICONS.get(name) ?? Search,
  label: findTool(name)?.label[language] ?? name,
});
