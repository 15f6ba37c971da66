/*
 * Draws the rail beside the memories, with one group of buttons for sources, one for layers, and
 * totals at the bottom. The counts are worked out from the memories passed in, while the chosen
 * filter lives in the parent. Each click sends a whole new filter through onFilter, changing one
 * half and keeping the other, so a source and a layer can be combined.
 */
import { Bot, Inbox, PencilLine, Pin, Search, Sparkles } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import { useText } from '../../lib/language';
import type { MemoryFilter } from './filter-memories';
import { MEMORY_TEXT } from './memory-texts';
import { LayerToggleChip, SourceNavButton } from './MemoryNavButtons';
import { countByLayer, groupMemoriesBySource } from './vector-memory-utils';

interface MemorySidebarProps {
  /**
   * Counted as given, without applying the filter, so the numbers do not change when another
   * button is chosen.
   */
  memories: readonly MemoryItem[];
  filter: MemoryFilter;
  onFilter: (filter: MemoryFilter) => void;
}

/** Filters the library by who made a memory, and by its layer. */
export function MemorySidebar({ memories, filter, onFilter }: MemorySidebarProps) {
  const text = useText(MEMORY_TEXT);
  // The three counts are memoized on the list, so a click on a filter does not walk through all
  // memories again.
  const sources = useMemo(() => groupMemoriesBySource(memories), [memories]);
  const layers = useMemo(() => countByLayer(memories), [memories]);
  const enabled = useMemo(() => memories.filter((memory) => memory.enabled).length, [memories]);

  // 'all' is no source group and has no counter of its own, so it reads sources.total; 'dream'
  // reads sources.dream. Clicking the active source again keeps it, as the first button already
  // leads back to all.
  const source = (id: MemoryFilter['source'], label: string, icon?: ReactNode) => (
    <SourceNavButton
      active={filter.source === id}
      count={sources[id === 'all' ? 'total' : id]}
      label={label}
      icon={icon}
      onClick={() => onFilter({ ...filter, source: id })}
    />
  );
  // There is no button for all layers, so a second click on the active one turns it off: with
  // 'pinned' chosen, clicking it again sends 'all'.
  const layer = (id: 'pinned' | 'semantic', label: string, icon: ReactNode) => (
    <LayerToggleChip
      active={filter.layer === id}
      count={layers[id]}
      label={label}
      icon={icon}
      onClick={() => onFilter({ ...filter, layer: filter.layer === id ? 'all' : id })}
    />
  );

  return (
    <aside className="flex w-48 shrink-0 flex-col gap-5 overflow-y-auto border-r bg-rail p-3">
      <Group title={text.sourceSection}>
        {source('all', text.allSources)}
        {source('user', text.manualSource, <PencilLine aria-hidden />)}
        {source('dream', text.dreamLabel, <Sparkles aria-hidden />)}
        {source('agent', text.agentSource, <Bot aria-hidden />)}
        {source('import', text.importSource, <Inbox aria-hidden />)}
        {sources.other > 0 && source('other', text.otherSource)}
      </Group>
      <Group title={text.layerSection}>
        {layer('pinned', text.pinnedLayer, <Pin aria-hidden />)}
        {layer('semantic', text.semanticLayer, <Search aria-hidden />)}
      </Group>
      <footer className="mt-auto flex flex-col gap-0.5 px-2.5 text-xs text-faint tabular-nums">
        <p>{`${text.enabledLabel}: ${enabled}/${memories.length}`}</p>
        {layers.none > 0 && (
          <p>{`${text.semanticLayer}: ${layers.semantic} · ${text.pinnedLayer}: ${layers.pinned}`}</p>
        )}
      </footer>
    </aside>
  );
}

const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-0.5">
    <h3 className="px-2.5 pb-1 text-xs font-medium text-faint">{title}</h3>
    {children}
  </section>
);
