import { useEffect, useState } from 'react';

import type { ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../shared/types/skills';

/** As it was when the component came on screen; empty when it cannot be read. */
export const useSkillList = (): SkillListItem[] => useReadOnce(readSkills);
export const useToolCatalog = (): ToolCatalogEntry[] => useReadOnce(readTools);

const readSkills = () => window.api.skillList();
const readTools = () => window.api.getToolCatalog();

function useReadOnce<Item>(read: () => Promise<Item[]>): Item[] {
  const [items, setItems] = useState<Item[]>([]);
  useEffect(() => {
    read().then(setItems, () => {});
  }, [read]);
  return items;
}
