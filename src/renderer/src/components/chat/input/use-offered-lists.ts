import { useEffect, useState } from 'react';

import type { ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../shared/types/skills';

/*
 * Both are as they were when the component came on screen, and empty when they cannot be read.
 */

/** Read anew whenever the agent begins or ends its work, if that is told: it may write skills itself. */
export const useSkillList = (isAgentAtWork = false): SkillListItem[] => useReading(readSkills, isAgentAtWork);
export const useToolCatalog = (): ToolCatalogEntry[] => useReading(readTools);

const readSkills = () => window.api.skillList();
const readTools = () => window.api.getToolCatalog();

function useReading<Item>(read: () => Promise<Item[]>, moment?: boolean): Item[] {
  const [items, setItems] = useState<Item[]>([]);
  useEffect(() => {
    read().then(setItems, () => {});
  }, [read, moment]);
  return items;
}
