import { useEffect, useState } from 'react';

import type { ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../shared/types/skills';

interface OfferedList<Item> {
  read: () => Promise<Item[]>;
  /** Stands in until the next answer comes: whoever knows a name by heart types it faster than that. */
  last: Item[];
}

const skills: OfferedList<SkillListItem> = { read: () => window.api.skillList(), last: [] };
const tools: OfferedList<ToolCatalogEntry> = { read: () => window.api.getToolCatalog(), last: [] };

/**
 * The skills as they were when the component came on screen, and none when they cannot be read. Read anew whenever the
 * agent begins or ends its work, if that is told: it may write skills itself.
 */
export const useSkillList = (isAgentAtWork = false): SkillListItem[] => useOffered(skills, isAgentAtWork);
export const useToolCatalog = (): ToolCatalogEntry[] => useOffered(tools);

function useOffered<Item>(list: OfferedList<Item>, moment?: boolean): Item[] {
  const [items, setItems] = useState(list.last);
  useEffect(() => {
    const keep = (answer: Item[]) => {
      list.last = answer;
      setItems(answer);
    };
    list.read().then(keep, () => keep([]));
  }, [list, moment]);
  return items;
}
