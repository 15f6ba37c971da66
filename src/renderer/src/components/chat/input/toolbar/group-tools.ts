import { findTool } from '../../../../../../shared/built-in-tools';
import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { Language } from '../../../../../../shared/types/settings';
import { matchesQuery } from '../popovers/filter-entries';
import { TOOL_CATEGORIES } from './tool-categories';

/** The main process hands over the tools with their Chinese names. */
export const sayTool = (tool: ToolCatalogEntry, language: Language): ToolCatalogEntry => {
  const { label = tool.label, description = tool.description } = findTool(tool.name) ?? {};
  const say = (text: string | Record<Language, string>) => (typeof text === 'string' ? text : text[language]);
  return { ...tool, label: say(label), description: say(description) };
};

/** Groups tools by category. A query that matches the name of a category finds all its tools. */
export const groupTools = (catalog: ToolCatalogEntry[], query: string, language: Language) =>
  Object.entries(TOOL_CATEGORIES)
    .map(([category, { [language]: label }]) => ({
      label,
      items: catalog.filter(
        (tool) =>
          tool.category === category && matchesQuery([tool.name, tool.label, tool.description, label], query),
      ),
    }))
    .filter(({ items }) => items.length > 0);
