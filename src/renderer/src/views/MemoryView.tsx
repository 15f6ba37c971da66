/*
 * Puts the memory screen together: a header with two tabs, and below it either the library with
 * its sidebar and panels or the worklog by conversation. All changes go through the one library
 * from useMemory, whose functions are handed to the hooks for the cards, the draft and the dream
 * run, so they work on the same list. From that list the view derives status, filter and shown
 * memories on rendering instead of storing them. Settings and conversations are read separately
 * and may be missing without stopping the rest.
 */
import { Brain, Plus } from 'lucide-react';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';

import { sayTitle } from '../../../shared/placeholder-titles';
import type { ConversationSummary } from '../../../shared/types/conversations';
import type { MemorySystemConfig, ModelConfig } from '../../../shared/types/settings';
import { AddMemoryForm } from '../components/memory/AddMemoryForm';
import { DreamPanel } from '../components/memory/DreamPanel';
import { filterMemories, type MemoryFilter, possibleFilter } from '../components/memory/filter-memories';
import { MEMORY_TEXT } from '../components/memory/memory-texts';
import { MemoryLibrary } from '../components/memory/MemoryLibrary';
import { ViewTabButton } from '../components/memory/MemoryNavButtons';
import { MemorySidebar } from '../components/memory/MemorySidebar';
import { MemorySkeleton } from '../components/memory/MemorySkeleton';
import { RecallTest } from '../components/memory/RecallTest';
import { StatusStrip } from '../components/memory/StatusStrip';
import { useDreamRun } from '../components/memory/useDreamRun';
import { useMemory } from '../components/memory/useMemory';
import { useMemoryActions } from '../components/memory/useMemoryActions';
import { useMemoryDraft } from '../components/memory/useMemoryDraft';
import { useRecallTest } from '../components/memory/useRecallTest';
import { summarizeMemoryStatus } from '../components/memory/vector-memory-utils';
import { WorkLog } from '../components/memory/WorkLog';
import { Button } from '../components/ui/Button';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useLanguage, useText } from '../lib/language';

interface MemoryViewProps {
  models: ModelConfig[];
  onOpenConversation: (id: string) => void;
}

/** What the assistant remembers, and the conversations that it comes from. */
export function MemoryView({ models, onOpenConversation }: MemoryViewProps) {
  const text = useText(MEMORY_TEXT);
  const { config, conversations, titleOf } = useSurroundings();
  const library = useMemory();
  const { memories } = library;
  const cards = useMemoryActions(library, onOpenConversation);
  // Held here and not in the form, so an open draft is still there after a look at the worklog,
  // which replaces the whole library.
  const draft = useMemoryDraft(library.create);
  const dream = useDreamRun(library.reload);
  const recall = useRecallTest();
  const [mode, setMode] = useState<'memory' | 'worklog'>('memory');
  // What the user picked, which may no longer fit the memories. The sidebar and the list get the
  // checked filter derived below.
  const [chosenFilter, setFilter] = useState<MemoryFilter>({ source: 'all', layer: 'all' });
  const newText = useRef<HTMLTextAreaElement>(null);
  const addButton = useRef<HTMLButtonElement>(null);

  // The config is null until it is read, and also if reading fails. The add form then counts
  // memory as on, since it tests for enabled !== false, whereas the two panels go by
  // status.enabled.
  const status = useMemo(() => summarizeMemoryStatus(config, memories, models), [config, memories, models]);
  // If "other sources" is chosen and its last memory is deleted, this turns to all sources, so the
  // user is not left with a filter that has no button.
  const filter = useMemo(() => possibleFilter(chosenFilter, memories), [chosenFilter, memories]);
  const shown = useMemo(() => filterMemories(memories, filter), [memories, filter]);

  // Must stay below all hooks, because React needs the same hooks in the same order on every
  // render.
  if (library.isLoading) return <MemorySkeleton />;
  return (
    <div className="flex h-full flex-col">
      <header className="flex min-h-12 shrink-0 flex-wrap items-center gap-x-4 gap-y-2 border-b px-4 py-2">
        <ViewHeading title={text.memoryCenter} icon={<Brain aria-hidden />} />
        <div role="group" aria-label={text.memoryCenter} className="flex gap-0.5 rounded-md bg-muted p-0.5">
          <ViewTabButton active={mode === 'memory'} onClick={() => setMode('memory')}>
            {text.memoryLibrary}
          </ViewTabButton>
          <ViewTabButton active={mode === 'worklog'} onClick={() => setMode('worklog')}>
            {text.workLog}
          </ViewTabButton>
        </div>
        {mode === 'memory' && (
          <Button
            ref={addButton}
            size="sm"
            className="ml-auto"
            onClick={() => {
              draft.open();
              // When the form was closed its field is not mounted yet, the ref is null and nothing
              // happens here.
              newText.current?.focus(); // a form that is open already may be out of sight
            }}
          >
            <Plus aria-hidden />
            {text.addMemory}
          </Button>
        )}
      </header>
      <div className="flex min-h-0 flex-1">
        {mode === 'worklog' ? (
          <WorkLog
            conversations={conversations}
            memories={memories}
            onOpenConversation={onOpenConversation}
          />
        ) : (
          <>
            <MemorySidebar memories={memories} filter={filter} onFilter={setFilter} />
            <MemoryLibrary
              {...cards}
              memories={shown}
              hasFailed={library.hasFailed}
              onRetry={() => void library.reload()}
              titleOf={titleOf}
            >
              <StatusStrip status={status} />
              <DreamPanel dream={dream} isMemoryOn={status.enabled} />
              <RecallTest recall={recall} isMemoryOn={status.enabled} />
              {draft.isOpen && (
                <AddMemoryForm
                  draft={draft}
                  isMemoryOn={config?.enabled !== false}
                  textRef={newText}
                  opener={addButton}
                />
              )}
            </MemoryLibrary>
          </>
        )}
      </div>
    </div>
  );
}

/** The memory settings and the conversations, read once. What cannot be read is missing on the screen. */
function useSurroundings() {
  const language = useLanguage();
  const [config, setConfig] = useState<MemorySystemConfig | null>(null);
  const [conversations, setConversations] = useState<ConversationSummary[]>([]);
  // Runs once per mount, so a conversation that is added or renamed later shows up when the view
  // is opened again.
  useEffect(() => {
    // Passed as the second argument of then, it takes a failed read quietly, and the state keeps
    // its starting value. The two reads are independent, so one can fail while the other is shown.
    const ignore = () => {};
    // An answer without a value becomes null, the same as not read. The conversations below are
    // sorted into a new array, the latest change first.
    window.api.memoryGetConfig().then((stored) => setConfig(stored ?? null), ignore);
    window.api
      .conversationList()
      .then((found) => setConversations((found ?? []).toSorted((a, b) => b.updatedAt - a.updatedAt)), ignore);
  }, []);
  // Makes looking up a title cheap, as the library may ask for one per card.
  const titles = useMemo(() => new Map(conversations.map(({ id, title }) => [id, title])), [conversations]);
  // With || an empty title also falls back to the id, not just a missing one. Before the
  // conversations arrive, titleOf('c1') thus works with "c1" itself. The function changes only
  // with the titles or the language.
  const titleOf = useCallback((id: string) => sayTitle(titles.get(id) || id, language), [titles, language]);
  return { config, conversations, titleOf };
}
