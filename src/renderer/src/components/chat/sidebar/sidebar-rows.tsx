import { ArchiveRestore, Clock, Egg, FolderKanban, Send, Settings } from 'lucide-react';
import type { ReactNode } from 'react';

import { CHANNEL_PLATFORM_LABELS } from '../../../../../shared/im-platform-labels';
import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { ChannelGroup, ScheduleGroup } from '../../../hooks/chat/conversation-grouping';
import { unarchiveConversation } from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Badge } from '../../ui/Badge';
import { ARCHIVED } from './active-place';
import { getDetailsHeight } from './AgentCard';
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
import type { ListRow } from './useVirtualRows';

const ROW_HEIGHT = 32;
/** Space above a group that has no title of its own. */
const GAP = 12;

/** The whole list from top to bottom. A section without anything to show has no rows. */
export function sidebarRows(
  sidebar: SidebarState,
  groups: ReturnType<typeof useConversationSidebarData>,
  folders: ConversationFolder[],
  incubatingByProject: ReadonlyMap<string, string[]>,
  isFiltered: boolean,
): ListRow[] {
  const { text } = sidebar;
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
    { key: NEW_FOLDER, height: ROW_HEIGHT, element: <NewFolderControl sidebar={sidebar} /> },
    ...conversationSection(sidebar, text.conversations, groups.ungrouped),
    ...scheduleSections(sidebar, groups.scheduledGroups, groups.ofDeletedJobs),
    ...channelSections(sidebar, groups.channelGroups),
    ...archivedSection(sidebar, groups.archived),
    ...(isEmpty ? [nothing(isFiltered ? text.noTitleFits(SEARCH_KEYS) : text.noConversations)] : []),
  ];
}

const title = (text: string): ListRow => ({
  key: `title:${text}`,
  height: ROW_HEIGHT,
  element: <h2 className="list-title">{text}</h2>,
});

const nothing = (text: string): ListRow => ({
  key: 'nothing',
  height: 2 * ROW_HEIGHT,
  element: <p className="list-nothing">{text}</p>,
});

function renderConversationItem(
  sidebar: SidebarState,
  conversation: ConversationSummary,
  { rowKey = conversation.id, ...options }: ItemOptions = {},
): ListRow {
  return {
    key: rowKey,
    height: ROW_HEIGHT + getDetailsHeight(conversation, sidebar.conversationPreviewLines),
    element: <ConversationSidebarItem {...{ sidebar, conversation, rowKey }} {...options} />,
  };
}

function conversationSection(
  sidebar: SidebarState,
  name: string,
  conversations: ConversationSummary[],
): ListRow[] {
  if (conversations.length === 0) return [];
  return [title(name), ...conversations.map((conversation) => renderConversationItem(sidebar, conversation))];
}

function projectSections(
  sidebar: SidebarState,
  inProjects: ReadonlyMap<string, ConversationSummary[]>,
  incubatingByProject: ReadonlyMap<string, string[]>,
): ListRow[] {
  const groups = [...inProjects].map(([name, conversations]) => {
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
): ListRow[] {
  const deleted = { jobId: '', jobName: sidebar.text.deletedTasks, conversations: ofDeletedJobs };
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

function channelSections(sidebar: SidebarState, groups: ChannelGroup[]): ListRow[] {
  const shown = groups.map(({ platform, conversations }) => ({
    key: `channel:${platform}`,
    name: CHANNEL_PLATFORM_LABELS[platform]?.[sidebar.language] ?? platform,
    Icon: Send,
    conversations,
    mark: <Count>{conversations.length}</Count>,
  }));
  return groupSections(sidebar, sidebar.text.channels, shown);
}

interface Group {
  key: string;
  name: string;
  Icon: typeof Clock;
  conversations: ConversationSummary[];
  /** Shown at the end of the header, such as a count. */
  mark: ReactNode;
  actions?: () => ReactNode;
}

function groupSections(sidebar: SidebarState, name: string, groups: Group[]): ListRow[] {
  if (groups.length === 0) return [];
  const { expandedGroups, toggleGroup } = sidebar;
  const rows = groups.flatMap(({ key, name: label, Icon, conversations, mark, actions }) => {
    const isOpen = expandedGroups.has(key);
    const icon = <Icon className={isOpen ? 'text-primary' : undefined} aria-hidden />;
    const header = (
      <GroupHeader rowKey={key} {...{ label, icon, isOpen, actions }} onClick={() => toggleGroup(key)}>
        {mark}
      </GroupHeader>
    );
    return [
      { key, height: ROW_HEIGHT, element: header },
      // The row key contains the group, because a conversation can be in two groups (a job and a chat app).
      ...(isOpen ? nestedRows(sidebar, conversations, `${key}/`) : []),
    ];
  });
  return [title(name), ...rows];
}

const nestedRows = (sidebar: SidebarState, conversations: ConversationSummary[], keyPrefix = ''): ListRow[] =>
  conversations.map((conversation) =>
    renderConversationItem(sidebar, conversation, { rowKey: keyPrefix + conversation.id, isNested: true }),
  );

function folderSections(
  sidebar: SidebarState,
  folders: ConversationFolder[],
  inFolders: ReadonlyMap<string, ConversationSummary[]>,
): ListRow[] {
  const sorted = folders.toSorted((a, b) => a.sortOrder - b.sortOrder);
  return sorted.flatMap((folder, place) => {
    const header = {
      key: FOLDER_DROP + folder.id,
      height: ROW_HEIGHT + (place === 0 ? GAP : 0),
      element: <DroppableFolderHeader folder={folder} sidebar={sidebar} />,
    };
    if (!sidebar.expandedGroups.has(folder.id)) return [header];
    const conversations = inFolders.get(folder.id);
    if (conversations) return [header, ...nestedRows(sidebar, conversations)];
    const emptyFolder = <p className="list-empty-folder">{sidebar.text.emptyFolder}</p>;
    return [header, { key: `empty:${folder.id}`, height: ROW_HEIGHT, element: emptyFolder }];
  });
}

function archivedSection(sidebar: SidebarState, archived: ConversationSummary[]): ListRow[] {
  if (archived.length === 0) return [];
  const { text, expandedGroups, toggleGroup } = sidebar;
  const isOpen = expandedGroups.has(ARCHIVED);
  const header = (
    <GroupHeader
      rowKey={ARCHIVED}
      label={text.archived}
      isOpen={isOpen}
      className="list-archived"
      onClick={() => toggleGroup(ARCHIVED)}
    >
      <Count>{archived.length}</Count>
    </GroupHeader>
  );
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
  return [{ key: ARCHIVED, height: ROW_HEIGHT + GAP, element: header }, ...(isOpen ? rows : [])];
}
