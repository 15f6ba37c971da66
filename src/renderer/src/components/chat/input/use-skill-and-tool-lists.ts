import { useEffect, useMemo } from 'react';
import { create, type StoreApi, type UseBoundStore } from 'zustand';

import type { ToolCatalogEntry } from '../../../../../shared/types/chat';
import type { SkillListItem } from '../../../../../shared/types/skills';
import { textList } from '../../../../../shared/values';
import { useLanguage } from '../../../lib/language';
import { usePresetWords } from '../../skills/use-preset-words';
import { sayTool } from './toolbar/group-tools';

interface CachedList<Item> {
  read: () => Promise<Item[]>;
  /** Cache of the last answer, shown until the next one arrives: somebody who types fast would find an empty list. */
  useLast: UseBoundStore<StoreApi<{ items?: Item[] }>>;
}

const skills: CachedList<SkillListItem> = {
  read: () => window.api.skillList(),
  useLast: create(() => ({})),
};
const tools: CachedList<ToolCatalogEntry> = { read: readTools, useLast: create(() => ({})) };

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

/** Names of the skills, one a line, as the composer has read them last: a text, so that only a change draws messages again. */
export const useSkillNames = (): string =>
  skills.useLast(({ items = [] }) => items.map(({ name }) => name).join('\n'));

/** In the words of the window. */
export function useToolCatalog(): ToolCatalogEntry[] | undefined {
  const language = useLanguage();
  const catalog = useCachedList(tools);
  return useMemo(() => catalog?.map((tool) => sayTool(tool, language)), [catalog, language]);
}

function useCachedList<Item>({ read, useLast }: CachedList<Item>, refreshKey?: boolean): Item[] | undefined {
  useEffect(() => {
    const keep = (items: Item[]) => useLast.setState({ items });
    read().then(keep, () => keep([]));
  }, [read, useLast, refreshKey]);
  return useLast().items;
}
