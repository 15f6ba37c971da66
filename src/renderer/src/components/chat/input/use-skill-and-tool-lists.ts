import { useEffect, useMemo, useState } from 'react';

import type { ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../shared/types/skills';
import { textList } from '../../../../../shared/values';
import { useLanguage } from '../../../lib/language';
import { usePresetWords } from '../../skills/use-preset-words';
import { sayTool } from './toolbar/group-tools';

interface CachedList<Item> {
  read: () => Promise<Item[]>;
  /** Cache of the last answer, shown until the next one arrives: somebody who types fast would find an empty list. */
  last?: Item[];
}

const skills: CachedList<SkillListItem> = { read: () => window.api.skillList() };
const tools: CachedList<ToolCatalogEntry> = { read: readTools };

/** No run gets a tool that is switched off, so it cannot be picked either. */
async function readTools(): Promise<ToolCatalogEntry[]> {
  const [catalog, disabled] = await Promise.all([
    window.api.getToolCatalog(),
    window.api.getConfig('disabledBuiltinTools'),
  ]);
  const isOff = ({ name }: ToolCatalogEntry) => textList(disabled).includes(name);
  return catalog.map((tool) => ({ ...tool, isAvailable: tool.isAvailable && !isOff(tool) }));
}

/**
 * The skills, read when the component mounts: undefined until then, empty when they cannot be read. They are read again whenever
 * `isAgentAtWork` changes, because the agent may write skills itself.
 */
export const useSkillList = (isAgentAtWork = false): SkillListItem[] | undefined =>
  usePresetWords(useCachedList(skills, isAgentAtWork));

/** In the words of the window. */
export function useToolCatalog(): ToolCatalogEntry[] | undefined {
  const language = useLanguage();
  const catalog = useCachedList(tools);
  return useMemo(() => catalog?.map((tool) => sayTool(tool, language)), [catalog, language]);
}

function useCachedList<Item>(list: CachedList<Item>, refreshKey?: boolean): Item[] | undefined {
  const [items, setItems] = useState(list.last);
  useEffect(() => {
    const keep = (answer: Item[]) => {
      list.last = answer;
      setItems(answer);
    };
    list.read().then(keep, () => keep([]));
  }, [list, refreshKey]);
  return items;
}
