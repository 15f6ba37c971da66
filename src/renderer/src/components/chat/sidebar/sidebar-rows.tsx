/*
 * Turns the grouped conversations into one flat array of keyed elements: titles, group headers,
 * conversation rows and hints. Each section is a plain function that returns its part of the
 * array, or an empty one, and sidebarRows joins them in display order. Whether a group shows its
 * conversations depends on expandedGroups in the shared SidebarState, which the headers change
 * through toggleGroup. The keys of groups and rows must agree with those that findActivePlace and
 * listGroups produce, or the conversation on screen cannot be located in the list.
 */
import { ArchiveRestore, Clock, Egg, FolderKanban, Send, Settings } from 'lucide-react';
import type { ReactElement, ReactNode } from 'react';

import { CHANNEL_PLATFORM_LABELS } from '../../../../../shared/im-platform-labels';
import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { ChannelGroup, ScheduleGroup } from '../../../hooks/chat/conversation-grouping';
import { unarchiveConversation } from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Badge } from '../../ui/Badge';
import { ARCHIVED } from './active-place';
import { ConversationSidebarItem, type ItemOptions } from './ConversationSidebarItem';
import { FOLDER_DROP } from './decide-drop';
import { DroppableFolderHeader } from './DroppableFolderHeader';
import { Count, GroupHeader } from './GroupHeader';
import { NEW_FOLDER, NewFolderControl } from './NewFolderControl';
import { focusRowOf } from './row-focus';
import type { SidebarState } from './sidebar-state';
import { SEARCH_KEYS } from './SidebarHeader';
import { RowAction } from './SidebarRow';
import type { useConversationSidebarData } from './useConversationSidebarData';

/** The whole list from top to bottom, as elements with keys. A section without anything to show has no rows. */
export function sidebarRows(
  sidebar: SidebarState,
  groups: ReturnType<typeof useConversationSidebarData>,
  folders: ConversationFolder[],
  incubatingByProject: ReadonlyMap<string, string[]>,
  isFiltered: boolean,
): ReactElement[] {
  const { text } = sidebar;
  // filteredConversations covers the pinned, project, folder, ungrouped and archived sections,
  // since they are all split from it. Folders themselves do not count: with three empty folders
  // and no conversations, their headers and the message both appear.
  const shown = [
    groups.filteredConversations,
    groups.scheduledGroups,
    groups.ofDeletedJobs,
    groups.channelGroups,
  ];
  const isEmpty = shown.every(({ length }) => length === 0);
  return [
    ...conversationSection(sidebar, text.pinned, groups.pinned),
    ...projectSections(sidebar, groups.inProjects, incubatingByProject),
    ...folderSections(sidebar, folders, groups.inFolders),
    <NewFolderControl key={NEW_FOLDER} sidebar={sidebar} />,
    ...conversationSection(sidebar, text.conversations, groups.ungrouped),
    ...scheduleSections(sidebar, groups.scheduledGroups, groups.ofDeletedJobs),
    ...channelSections(sidebar, groups.channelGroups),
    ...archivedSection(sidebar, groups.archived),
    ...(isEmpty ? [nothing(isFiltered ? text.noTitleFits(SEARCH_KEYS) : text.noConversations)] : []),
  ];
}

/**
 * The key comes from the text, so the sections need different titles in every language.
 */
const title = (text: string) => (
  <h2 key={`title:${text}`} className="list-title">
    {text}
  </h2>
);

const nothing = (text: string) => (
  <p key="nothing" className="list-nothing">
    {text}
  </p>
);

/**
 * The row key serves as React key and as the key in the DOM. It is the plain conversation id
 * unless the caller passes another, which it must where one conversation can appear twice in the
 * list.
 */
const renderConversationItem = (
  sidebar: SidebarState,
  conversation: ConversationSummary,
  { rowKey = conversation.id, ...options }: ItemOptions = {},
) => <ConversationSidebarItem key={rowKey} {...{ sidebar, conversation, rowKey }} {...options} />;

/**
 * For the sections that cannot be folded, pinned and ungrouped. Without conversations the title is
 * left out too.
 */
function conversationSection(
  sidebar: SidebarState,
  name: string,
  conversations: ConversationSummary[],
): ReactElement[] {
  if (conversations.length === 0) return [];
  return [title(name), ...conversations.map((conversation) => renderConversationItem(sidebar, conversation))];
}

function projectSections(
  sidebar: SidebarState,
  inProjects: ReadonlyMap<string, ConversationSummary[]>,
  incubatingByProject: ReadonlyMap<string, string[]>,
): ReactElement[] {
  // The groups come from inProjects alone and keep its order; incubatingByProject is only looked
  // up by name and adds no project of its own.
  const groups = [...inProjects].map(([name, conversations]) => {
    // A project that is missing from the map counts as 0 and gets no badge.
    const incubating = incubatingByProject.get(name)?.length ?? 0;
    return {
      key: `project:${name}`,
      name,
      Icon: FolderKanban,
      conversations,
      mark: incubating > 0 && (
        <Badge tone="warning" data-tip={sidebar.text.incubating.replace('{count}', String(incubating))}>
          <Egg aria-hidden />
          {incubating}
        </Badge>
      ),
      actions: () => (
        <RowAction
          label={sidebar.text.projectSettings}
          onClick={({ currentTarget }) => {
            // Has to come first, so that the focus is already on the row, and not on this
            // short-lived button, when onOpenProjectSettings runs.
            focusRowOf(currentTarget);
            sidebar.onOpenProjectSettings(name);
          }}
        >
          <Settings />
        </RowAction>
      ),
    };
  });
  return groupSections(sidebar, sidebar.text.projects, groups);
}

function scheduleSections(
  sidebar: SidebarState,
  groups: ScheduleGroup[],
  ofDeletedJobs: ConversationSummary[],
): ReactElement[] {
  // The empty jobId makes the group key “schedule:”, the same one that listGroups uses for these
  // conversations. Change both together.
  const deleted = { jobId: '', jobName: sidebar.text.otherTasks, conversations: ofDeletedJobs };
  // Added last and only when it has conversations; otherwise a header with the count 0, and the
  // section title with it, would appear for nothing.
  const all = ofDeletedJobs.length > 0 ? [...groups, deleted] : groups;
  const shown = all.map(({ jobId, jobName, conversations }) => ({
    key: `schedule:${jobId}`,
    name: jobName,
    Icon: Clock,
    conversations,
    mark: <Count>{conversations.length}</Count>,
  }));
  return groupSections(sidebar, sidebar.text.scheduled, shown);
}

function channelSections(sidebar: SidebarState, groups: ChannelGroup[]): ReactElement[] {
  // A platform without a label in the current language is shown under its own key.
  const shown = groups.map(({ platform, conversations }) => ({
    key: `channel:${platform}`,
    name: CHANNEL_PLATFORM_LABELS[platform]?.[sidebar.language] ?? platform,
    Icon: Send,
    conversations,
    mark: <Count>{conversations.length}</Count>,
  }));
  return groupSections(sidebar, sidebar.text.channels, shown);
}

/**
 * What the project, schedule and channel sections hand to groupSections, which draws them all
 * alike.
 */
interface Group {
  /**
   * Used three times: as the row key of the header, as the entry in expandedGroups, and, followed
   * by a slash, as the prefix of the rows inside.
   */
  key: string;
  name: string;
  Icon: typeof Clock;
  conversations: ConversationSummary[];
  /** Shown at the end of the header, such as a count. */
  mark: ReactNode;
  actions?: () => ReactNode;
}

/**
 * Returns headers and conversations as siblings, not nested: an open group of two conversations
 * adds three elements, a folded one just its header.
 */
function groupSections(sidebar: SidebarState, name: string, groups: Group[]): ReactElement[] {
  if (groups.length === 0) return [];
  const { expandedGroups, toggleGroup } = sidebar;
  const rows = groups.flatMap(({ key, name: label, Icon, conversations, mark, actions }) => {
    const isOpen = expandedGroups.has(key);
    const icon = <Icon className={isOpen ? 'text-primary' : undefined} aria-hidden />;
    return [
      <GroupHeader
        key={key}
        rowKey={key}
        {...{ label, icon, isOpen, actions }}
        onClick={() => toggleGroup(key)}
      >
        {mark}
      </GroupHeader>,
      // The row key contains the group, because a conversation can be in two groups (a job and a chat app).
      ...(isOpen ? nestedRows(sidebar, conversations, `${key}/`) : []),
    ];
  });
  return [title(name), ...rows];
}

/**
 * Without a prefix the row key is the plain id, as for folders: splitConversations puts a
 * conversation into one folder at most. Groups pass theirs, so conversation c1 in the project
 * Garden gets “project:Garden/c1”. findActivePlace builds the same two forms.
 */
const nestedRows = (
  sidebar: SidebarState,
  conversations: ConversationSummary[],
  keyPrefix = '',
): ReactElement[] =>
  conversations.map((conversation) =>
    renderConversationItem(sidebar, conversation, { rowKey: keyPrefix + conversation.id, isNested: true }),
  );

function folderSections(
  sidebar: SidebarState,
  folders: ConversationFolder[],
  inFolders: ReadonlyMap<string, ConversationSummary[]>,
): ReactElement[] {
  // toSorted returns a copy, so the caller's folders array keeps its order.
  const sorted = folders.toSorted((a, b) => a.sortOrder - b.sortOrder);
  // Folders have no section title, so the first one brings the space above. Each folder keeps its
  // header even when nothing is in it.
  return sorted.flatMap((folder, place) => {
    const header = (
      <div key={FOLDER_DROP + folder.id} className={place === 0 ? 'pt-3' : undefined}>
        <DroppableFolderHeader folder={folder} sidebar={sidebar} />
      </div>
    );
    // A folder is expanded under its bare id; the FOLDER_DROP prefix belongs to the element key,
    // not to expandedGroups.
    if (!sidebar.expandedGroups.has(folder.id)) return [header];
    // The map has no entry for a folder without matching conversations, which leads to the hint
    // below instead of rows.
    const conversations = inFolders.get(folder.id);
    if (conversations) return [header, ...nestedRows(sidebar, conversations)];
    return [
      header,
      <p key={`empty:${folder.id}`} className="list-empty-folder">
        {sidebar.text.emptyFolder}
      </p>,
    ];
  });
}

function archivedSection(sidebar: SidebarState, archived: ConversationSummary[]): ReactElement[] {
  if (archived.length === 0) return [];
  const { text, expandedGroups, toggleGroup } = sidebar;
  const isOpen = expandedGroups.has(ARCHIVED);
  const header = (
    <div key={ARCHIVED} className="pt-3">
      <GroupHeader
        rowKey={ARCHIVED}
        label={text.archived}
        isOpen={isOpen}
        className="list-archived"
        onClick={() => toggleGroup(ARCHIVED)}
      >
        <Count>{archived.length}</Count>
      </GroupHeader>
    </div>
  );
  // The level is fixed, so an archived conversation looks cold even if it changed a minute ago.
  // The rows are not nested and keep the plain id as key, which findActivePlace expects for this
  // group.
  const rows = archived.map((conversation) =>
    renderConversationItem(sidebar, conversation, {
      activityLevel: 'cold',
      firstAction: (
        <RowAction
          label={text.unarchive}
          onClick={() => void unarchiveConversation(conversation.id).catch(reportUnsaved)}
        >
          <ArchiveRestore />
        </RowAction>
      ),
    }),
  );
  // The rows are built even while the group is folded, but only join the list when it is open.
  return [header, ...(isOpen ? rows : [])];
}
