/*
 * Draws the sidebar collapsed or open, and in the open form holds the state its rows share:
 * search, tag filter, selection, open groups, the name being edited and the dragged row.
 * Conversations from the props first pass through pending drops, then useConversationSidebarData
 * filters and groups them, and sidebarRows turns the result into rows for SidebarList. Rows read
 * and change the shared state through one SidebarState object, built anew on each render. Drops by
 * pointer and moves by keyboard end in the same handler.
 */
import { memo, type RefObject, startTransition, useEffect, useOptimistic, useRef, useState } from 'react';

import { moveToFolder, reorderPinnedConversations } from '../../../hooks/chat/useConversationList';
import { useLanguage, useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { ProjectSettingsSheet } from '../project-settings/ProjectSettingsSheet';
import { type ActivePlace, findActivePlace, listGroups } from './active-place';
import { BatchActionBar } from './BatchActionBar';
import { CollapsedSidebar } from './CollapsedSidebar';
import { ConversationDragArea, type DraggedConversation } from './ConversationDragArea';
import { applyDrop, decideDrop, type Drop } from './decide-drop';
import { EdgeHandle } from './EdgeHandle';
import { readEditedRow } from './NameField';
import type { ConversationSidebarProps } from './sidebar-props';
import { sidebarRows } from './sidebar-rows';
import type { SidebarState } from './sidebar-state';
import { TEXT } from './sidebar-texts';
import { SidebarHeader } from './SidebarHeader';
import { SidebarList } from './SidebarList';
import { TagFilterChips } from './TagFilterChips';
import { useConversationSidebarData } from './useConversationSidebarData';
import { useIncubatingSkills } from './useIncubatingSkills';

/** The column of conversations at the left of the chat. */
export const ConversationSidebar = memo(function ConversationSidebar(props: ConversationSidebarProps) {
  const text = useText(TEXT);
  const { isCollapsed, onNew, onToggleCollapse } = props;
  const search = useRef<HTMLInputElement>(null);

  // Ctrl+Shift+S focuses the search field from anywhere in the window. One registration is enough
  // because the handler reads the ref at each key press; while the sidebar is collapsed the ref is
  // empty and the focus call is skipped.
  useEffect(() => {
    const handleKeyDown = (event: KeyboardEvent) => {
      if (!event.ctrlKey || !event.shiftKey || event.key !== 'S') return;
      event.preventDefault();
      search.current?.focus();
    };
    window.addEventListener('keydown', handleKeyDown);
    return () => window.removeEventListener('keydown', handleKeyDown);
  }, []);

  if (isCollapsed) return <CollapsedSidebar text={text} {...{ onNew, onToggleCollapse }} />;
  return <OpenSidebar {...props} search={search} />;
});

/** Mounted only while the sidebar is open: search, selection and expanded groups are reset when it closes. */
function OpenSidebar(props: ConversationSidebarProps & { search: RefObject<HTMLInputElement | null> }) {
  const { folders, onNew, onToggleCollapse } = props;
  const language = useLanguage();
  const text = TEXT[language];
  const [searchQuery, setSearchQuery] = useState('');
  const [activeTagFilter, setActiveTagFilter] = useState<string | null>(null);
  const [expandedGroups, setExpandedGroups] = useState<ReadonlySet<string>>(new Set());
  /** What was found shows at once, also in folded groups; these were folded since. */
  const [foldedFinds, setFoldedFinds] = useState<ReadonlySet<string>>(new Set());
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  // The function itself is passed, so the stored draft is read for the initial state only, and a
  // rename cut off by a reload opens again.
  const [editingKey, setEditingKey] = useState(readEditedRow);
  const [settingsProject, setSettingsProject] = useState<string | null>(null);
  const [dragged, setDragged] = useState<DraggedConversation | null>(null);

  // Optimistic update: a dropped conversation moves at once, before the change is stored.
  const [conversations, showDrop] = useOptimistic(props.conversations, applyDrop);
  const data = useConversationSidebarData({ ...props, conversations, searchQuery, activeTagFilter });
  const place = findActivePlace(data, props.activeId);
  const [activePlace, setActivePlace] = useState<ActivePlace>();
  const [placeToShow, setPlaceToShow] = useState<ActivePlace>();
  // Setting state during render makes React render again before the children do, so they never see
  // the old place. Row key and group are compared rather than the objects, and setActivePlace
  // makes the next comparison equal; without that call this would loop.
  if (place?.rowKey !== activePlace?.rowKey || place?.group !== activePlace?.group) {
    setActivePlace(place);
    // The conversation on screen stays in sight, also when it is moved to a group that is folded. But the list does not
    // move under somebody who begins a new one.
    const isNew = conversations.find(({ id }) => id === props.activeId)?.messageCount === 0;
    setPlaceToShow(isNew ? undefined : place);
    // This runs only when the place changes, so the group of the active conversation can still be
    // folded by hand afterwards.
    if (place?.group !== undefined) setExpandedGroups(new Set([...expandedGroups, place.group]));
  }
  const [incubatingByProject, replaceIncubating] = useIncubatingSkills([...data.inProjects.keys()]);

  const isFiltered = searchQuery.trim() !== '' || activeTagFilter !== null;
  // Folders as they were at the last change of search or tag. With a and b in it, a folder c
  // created during the search stays visible without finds, until the filter changes again.
  const [foldersBefore, setFoldersBefore] = useState(folders);
  /** One that was made since is still empty, and what was found may be meant for it. */
  const isNewFolder = (id: string) => foldersBefore.every((folder) => folder.id !== id);
  const shownFolders = isFiltered
    ? folders.filter(({ id }) => data.inFolders.has(id) || isNewFolder(id))
    : folders;
  // Each change of the search or the tag has to go through here, otherwise groups folded for the
  // previous finds would stay folded for the new ones.
  const filter = (change: () => void) => {
    change();
    setFoldersBefore(folders);
    setFoldedFinds(new Set());
  };
  // Keys of the groups that are open while filtering. With 3 finds in a, none in b, 2 in c, and c
  // folded since, the result is only a.
  const openFinds = () =>
    listGroups(data).flatMap(([key, list]) => (list.length > 0 && !foldedFinds.has(key) ? [key] : []));

  const known = new Map(conversations.map((row) => [row.id, row]));
  const selectedIds = new Set([...selected].filter((id) => known.has(id))); // some may have been deleted meanwhile

  const sidebar: SidebarState = {
    ...props,
    language,
    text,
    modelPresetMap: data.modelPresetMap,
    selectedIds,
    // Starts from selectedIds, not from selected, so the ids of deleted conversations drop out of
    // the state at the next toggle.
    toggleSelected: (id) => setSelected(toggle(selectedIds, id)),
    expandedGroups: isFiltered ? new Set(openFinds()) : expandedGroups,
    toggleGroup: (key) =>
      isFiltered ? setFoldedFinds(toggle(foldedFinds, key)) : setExpandedGroups(toggle(expandedGroups, key)),
    editingKey,
    setEditingKey,
    onOpenProjectSettings: setSettingsProject,
  };
  const handleDrop = (drop: Drop, id: string) =>
    startTransition(async () => {
      // Has to be called inside the transition: React keeps the optimistic order until the async
      // function settles, then shows the conversations from the props again. After a failed save
      // the row therefore returns to where the props have it.
      showDrop({ drop, id });
      const work =
        'folderId' in drop ? moveToFolder(id, drop.folderId) : reorderPinnedConversations(drop.pinnedIds);
      await work.catch(reportUnsaved);
    });
  /** Keyboard alternative to dragging for the pinned conversations; for folders there is the context menu. */
  const movePinned = (id: string, step: number) => {
    // With a, b, c pinned, moving b by 1 takes index 2, so c is the target. Moving c by 1 or a by
    // -1 reads outside the array and passes undefined to decideDrop; without a drop in return,
    // nothing is stored.
    const drop = decideDrop(id, data.sortableIds[data.sortableIds.indexOf(id) + step], data.sortableIds);
    if (drop) handleDrop(drop, id);
  };

  // While loading, the list gets no rows. A dragged row takes precedence over an edited one as the
  // row to keep rendered, and selecting all visible rows replaces the selection and leaves out
  // archived conversations.
  return (
    <div className="list-column">
      <div className="drag-region flex h-9 shrink-0 items-center px-4">
        <span className="no-drag truncate font-mono text-2xs tracking-wider text-faint uppercase">
          {text.conversationList}
        </span>
      </div>
      <SidebarHeader
        searchRef={props.search}
        {...{ text, searchQuery, onNew, onToggleCollapse }}
        onSearchQueryChange={(query) => filter(() => setSearchQuery(query))}
      />
      <TagFilterChips
        allTags={data.allTags}
        activeTagFilter={activeTagFilter}
        onActiveTagFilterChange={(tag) => filter(() => setActiveTagFilter(tag))}
      />
      <ConversationDragArea
        sidebar={sidebar}
        sortableIds={data.sortableIds}
        dragged={dragged}
        onDrag={setDragged}
        onDrop={handleDrop}
      >
        <SidebarList
          label={text.conversationList}
          rows={
            props.isLoading ? [] : sidebarRows(sidebar, data, shownFolders, incubatingByProject, isFiltered)
          }
          {...{ conversations, placeToShow }}
          onMoveRow={movePinned}
          heldKey={dragged?.rowKey ?? editingKey}
          filter={`${searchQuery} ${activeTagFilter}`}
          batchBar={
            <BatchActionBar
              {...{ text, folders }}
              selected={[...selectedIds].flatMap((id) => known.get(id) ?? [])}
              onSelectAllVisible={() =>
                setSelected(
                  new Set(data.filteredConversations.filter((row) => !row.isArchived).map(({ id }) => id)),
                )
              }
              onClearSelection={() => setSelected(new Set())}
            />
          }
        />
      </ConversationDragArea>
      <EdgeHandle label={text.collapseTooltip} onClick={() => onToggleCollapse()} />
      <ProjectSettingsSheet
        projectName={settingsProject}
        open={settingsProject !== null}
        onOpenChange={() => setSettingsProject(null)}
        onIncubationChange={replaceIncubating}
      />
    </div>
  );
}

/**
 * Returns a new set because React compares state by identity and would ignore a set changed in
 * place. The result of delete tells whether the value was there: a, b toggled with b gives a, and
 * toggled with c gives a, b, c.
 */
function toggle(set: ReadonlySet<string>, value: string): ReadonlySet<string> {
  const changed = new Set(set);
  if (!changed.delete(value)) changed.add(value);
  return changed;
}
