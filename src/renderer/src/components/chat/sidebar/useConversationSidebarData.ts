import { useMemo } from 'react';

import { matchProviderPreset } from '../../../../../shared/model-presets';
import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import {
  buildChannelGroups,
  buildScheduledGroups,
  filterManualConversations,
  findConversationsOfDeletedJobs,
  groupBy,
  newestFirst,
} from '../../../hooks/chat/conversation-grouping';
import type { ConversationSidebarProps } from './sidebar-props';

const MAX_TAGS = 10;
/** Sort position of pinned conversations that have none of their own. */
const DEFAULT_PINNED_ORDER = 999;

interface SidebarFilter {
  searchQuery: string;
  activeTagFilter: string | null;
}

type SidebarInput = SidebarFilter &
  Pick<ConversationSidebarProps, 'conversations' | 'folders' | 'models' | 'providers' | 'jobs'>;

/** Derived data of the sidebar. Each part is memoized by what it depends on. */
export function useConversationSidebarData({
  conversations,
  folders,
  models,
  providers,
  jobs,
  searchQuery,
  activeTagFilter,
}: SidebarInput) {
  const found = useMemo(
    () => findConversations(conversations, { searchQuery, activeTagFilter }),
    [conversations, searchQuery, activeTagFilter],
  );
  const filteredConversations = useMemo(() => filterManualConversations(found), [found]);
  const groups = useMemo(
    () => splitConversations(filteredConversations, folders),
    [filteredConversations, folders],
  );
  return {
    filteredConversations,
    ...groups,
    /** Only pinned conversations have an order that a person can change. */
    sortableIds: useMemo(() => groups.pinned.map(({ id }) => id), [groups]),
    scheduledGroups: useMemo(() => buildScheduledGroups(found, jobs ?? []), [found, jobs]),
    ofDeletedJobs: useMemo(() => (jobs ? findConversationsOfDeletedJobs(found, jobs) : []), [found, jobs]),
    channelGroups: useMemo(() => buildChannelGroups(found), [found]),
    allTags: useMemo(() => countTags(conversations), [conversations]),
    modelPresetMap: useMemo(() => mapModelsToPresets({ models, providers }), [models, providers]),
  };
}

export function findConversations(
  conversations: ConversationSummary[],
  { searchQuery, activeTagFilter: tag }: SidebarFilter,
): ConversationSummary[] {
  const wanted = searchQuery.trim() === '' ? '' : searchQuery.toLowerCase(); // blanks around a word belong to the query
  const holdsText = ({ title, preview }: ConversationSummary) =>
    title.toLowerCase().includes(wanted) || preview.toLowerCase().includes(wanted);
  return conversations.filter(
    (conversation) =>
      (!wanted || holdsText(conversation)) && (tag === null || conversation.tags?.includes(tag)),
  );
}

/**
 * Assigns each conversation that a person has started to exactly one group. Those of an unknown folder are ungrouped,
 * because the list of folders may be damaged or lost.
 */
export function splitConversations(
  conversations: ConversationSummary[],
  folders: Pick<ConversationFolder, 'id'>[],
) {
  const known = new Set<string | null | undefined>(folders.map(({ id }) => id));
  const current = conversations
    .filter(({ isArchived }) => !isArchived)
    .map((row) => (row.folderId && !known.has(row.folderId) ? { ...row, folderId: null } : row));
  const loose = current.filter(({ projectId, folderId }) => !projectId && !folderId);
  return {
    pinned: inPinnedOrder(loose.filter(isPinned)),
    inProjects: pinnedFirst(groupBy(current, ({ projectId }) => projectId)),
    inFolders: pinnedFirst(groupBy(current, ({ projectId, folderId }) => (projectId ? null : folderId))),
    ungrouped: loose.filter((conversation) => !isPinned(conversation)),
    archived: newestFirst(conversations.filter(({ isArchived }) => isArchived)),
  };
}

const isPinned = (conversation: ConversationSummary): boolean => conversation.isPinned;

const inPinnedOrder = (list: ConversationSummary[]): ConversationSummary[] =>
  list.toSorted((a, b) => (a.pinnedOrder ?? DEFAULT_PINNED_ORDER) - (b.pinnedOrder ?? DEFAULT_PINNED_ORDER));

const pinnedFirst = (groups: Map<string, ConversationSummary[]>): Map<string, ConversationSummary[]> =>
  new Map(
    [...groups].map(([key, group]) => [
      key,
      [...inPinnedOrder(group.filter(isPinned)), ...group.filter((conversation) => !isPinned(conversation))],
    ]),
  );

/** The most used tags of all conversations, independent of the filter. */
export function countTags(conversations: ConversationSummary[]): [tag: string, count: number][] {
  const counts = new Map<string, number>();
  for (const { isArchived, tags = [] } of conversations) {
    if (isArchived) continue;
    for (const tag of new Set(tags)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  }
  return [...counts].sort(([, a], [, b]) => b - a).slice(0, MAX_TAGS);
}

/** Maps model ids to the preset of their provider, whose icon is shown in front of the conversation. */
export function mapModelsToPresets({
  models,
  providers,
}: Pick<ConversationSidebarProps, 'models' | 'providers'>): Map<string, string> {
  const presets = new Map(providers.map(({ id, baseURL }) => [id, matchProviderPreset(baseURL)?.id]));
  return new Map(
    models.flatMap(({ id, providerId }) => {
      const preset = presets.get(providerId);
      return preset ? [[id, preset] as const] : [];
    }),
  );
}
