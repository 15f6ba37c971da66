import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import { matchesQuery } from '../popovers/filter-entries';
import { CATEGORY_LABELS, CATEGORY_ORDER } from './tool-categories';

/** Groups tools by category. A query that matches the name of a category finds all its tools. */
export const groupTools = (catalog: ToolCatalogEntry[], query: string) =>
  CATEGORY_ORDER.map((category) => ({
    label: CATEGORY_LABELS[category],
    items: catalog.filter(
      (tool) =>
        tool.category === category &&
        matchesQuery([tool.name, tool.label, tool.description, CATEGORY_LABELS[category]], query),
    ),
  })).filter(({ items }) => items.length > 0);
