import { ArchiveRestore, Clock, Egg, FolderKanban, Send } from 'lucide-react';
import type { ReactElement } from 'react';

import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import type { ChannelGroup, ScheduleGroup } from '../../../lib/conversation-grouping';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Badge } from '../../ui/Badge';
import { CHANNEL_PLATFORM_LABELS } from './channel-platform-labels';
import { ConversationSidebarItem, type ItemOptions } from './ConversationSidebarItem';
import { DroppableFolderHeader } from './DroppableFolderHeader';
import { Count, GroupHeader } from './GroupHeader';
import { NewFolderControl } from './NewFolderControl';
import type { SidebarState } from './sidebar-state';
import { RowAction, SectionTitle } from './SidebarRow';
import type { useConversationSidebarData } from './useConversationSidebarData';

/** Each section answers its rows instead of drawing itself, because the list builds only the rows in view. */
type Rows = ReactElement[];

/** The whole list from top to bottom. A section without anything to show has no rows. */
export function sidebarRows(
  sidebar: SidebarState,
  groups: ReturnType<typeof useConversationSidebarData>,
  folders: ConversationFolder[],
  incubatingByProject: ReadonlyMap<string, string[]>,
): Rows {
  const { text } = sidebar;
  const shown = [groups.filteredConversations, groups.scheduledGroups, groups.channelGroups];
  const isEmpty = shown.every(({ length }) => length === 0);
  return [
    ...conversationSection(sidebar, text.pinned, groups.pinned),
    ...projectSections(sidebar, groups.inProjects, incubatingByProject),
    ...folderSections(sidebar, folders, groups.inFolders),
    <NewFolderControl key="new-folder" sidebar={sidebar} />,
    ...conversationSection(sidebar, text.conversations, groups.ungrouped),
    ...scheduleSections(sidebar, groups.scheduledGroups),
    ...channelSections(sidebar, groups.channelGroups),
    ...archivedSection(sidebar, groups.archived),
    ...(isEmpty ? [<NoConversations key="nothing" text={text.noConversations} />] : []),
  ];
}

const NoConversations = ({ text }: { text: string }) => <p className="list-nothing">{text}</p>;

function renderConversationItem(
  sidebar: SidebarState,
  conversation: ConversationSummary,
  { rowKey = conversation.id, ...options }: ItemOptions = {},
): ReactElement {
  return (
    <ConversationSidebarItem
      key={rowKey}
      rowKey={rowKey}
      conversation={conversation}
      sidebar={sidebar}
      {...options}
    />
  );
}

function conversationSection(
  sidebar: SidebarState,
  title: string,
  conversations: ConversationSummary[],
): Rows {
  if (conversations.length === 0) return [];
  return [
    <SectionTitle key={`title:${title}`}>{title}</SectionTitle>,
    ...conversations.map((conversation) => renderConversationItem(sidebar, conversation)),
  ];
}

function projectSections(
  sidebar: SidebarState,
  inProjects: ReadonlyMap<string, ConversationSummary[]>,
  incubatingByProject: ReadonlyMap<string, string[]>,
): Rows {
  if (inProjects.size === 0) return [];
  const { text, expandedGroups, toggleGroup } = sidebar;
  const groups = [...inProjects].flatMap(([name, conversations]) => {
    const key = `project:${name}`;
    const isOpen = expandedGroups.has(key);
    const incubating = incubatingByProject.get(name)?.length ?? 0;
    return [
      <GroupHeader
        key={key}
        rowKey={key}
        label={name}
        icon={<FolderKanban className={isOpen ? 'text-primary' : undefined} aria-hidden />}
        isOpen={isOpen}
        onClick={() => toggleGroup(key)}
      >
        {incubating > 0 && (
          <Badge tone="warning" data-tip={text.incubating.replace('{count}', String(incubating))}>
            <Egg aria-hidden />
            {incubating}
          </Badge>
        )}
      </GroupHeader>,
      ...(isOpen ? nestedRows(sidebar, conversations) : []),
    ];
  });
  return [<SectionTitle key="title:projects">{text.projects}</SectionTitle>, ...groups];
}

function folderSections(
  sidebar: SidebarState,
  folders: ConversationFolder[],
  inFolders: ReadonlyMap<string, ConversationSummary[]>,
): Rows {
  return folders
    .toSorted((a, b) => a.sortOrder - b.sortOrder)
    .flatMap((folder, place) => {
      const header = (
        <DroppableFolderHeader
          key={`folder:${folder.id}`}
          folder={folder}
          sidebar={sidebar}
          className={place === 0 ? 'mt-3' : undefined} // folders have no title that would part them from projects
        />
      );
      if (!sidebar.expandedGroups.has(folder.id)) return [header];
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

function scheduleSections(sidebar: SidebarState, groups: ScheduleGroup[]): Rows {
  const shown = groups.map(({ jobId, jobName, conversations }) => ({
    key: `schedule:${jobId}`,
    name: jobName,
    Icon: Clock,
    conversations,
  }));
  return countedGroups(sidebar, sidebar.text.scheduled, shown);
}

function channelSections(sidebar: SidebarState, groups: ChannelGroup[]): Rows {
  const shown = groups.map(({ platform, conversations }) => ({
    key: `channel:${platform}`,
    name: CHANNEL_PLATFORM_LABELS[platform]?.[sidebar.language] ?? platform,
    Icon: Send,
    conversations,
  }));
  return countedGroups(sidebar, sidebar.text.channels, shown);
}

interface CountedGroup {
  key: string;
  name: string;
  Icon: typeof Clock;
  conversations: ConversationSummary[];
}

function countedGroups(sidebar: SidebarState, title: string, groups: CountedGroup[]): Rows {
  if (groups.length === 0) return [];
  const { expandedGroups, toggleGroup } = sidebar;
  const rows = groups.flatMap(({ key, name, Icon, conversations }) => {
    const isOpen = expandedGroups.has(key);
    return [
      <GroupHeader
        key={key}
        rowKey={key}
        label={name}
        icon={<Icon className={isOpen ? 'text-primary' : undefined} aria-hidden />}
        isOpen={isOpen}
        onClick={() => toggleGroup(key)}
      >
        <Count>{conversations.length}</Count>
      </GroupHeader>,
      // Somebody may write to a scheduled conversation from a chat app: it stands in both groups.
      ...(isOpen ? nestedRows(sidebar, conversations, `${key}/`) : []),
    ];
  });
  return [<SectionTitle key={`title:${title}`}>{title}</SectionTitle>, ...rows];
}

const nestedRows = (sidebar: SidebarState, conversations: ConversationSummary[], keyPrefix = ''): Rows =>
  conversations.map((conversation) =>
    renderConversationItem(sidebar, conversation, { rowKey: keyPrefix + conversation.id, isNested: true }),
  );

const ARCHIVED = 'archived';

function archivedSection(sidebar: SidebarState, archived: ConversationSummary[]): Rows {
  if (archived.length === 0) return [];
  const { text, expandedGroups, toggleGroup, onUnarchive } = sidebar;
  const isOpen = expandedGroups.has(ARCHIVED);
  const header = (
    <GroupHeader
      key={ARCHIVED}
      rowKey={ARCHIVED}
      label={text.archived}
      isOpen={isOpen}
      className="list-archived"
      onClick={() => toggleGroup(ARCHIVED)}
    >
      <Count>{archived.length}</Count>
    </GroupHeader>
  );
  if (!isOpen) return [header];
  const rows = archived.map((conversation) =>
    renderConversationItem(sidebar, conversation, {
      activityLevel: 'cold',
      firstAction: (
        <RowAction
          label={text.unarchive}
          onClick={() => void onUnarchive(conversation.id).catch(reportUnsaved)}
        >
          <ArchiveRestore />
        </RowAction>
      ),
    }),
  );
  return [header, ...rows];
}
