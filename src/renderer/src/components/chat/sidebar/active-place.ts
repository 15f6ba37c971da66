import type { ConversationSummary } from '../../../../../shared/types/conversations';
import type { useConversationSidebarData } from './useConversationSidebarData';

export const ARCHIVED = 'archived';

/** Where the conversation on screen stands in the list: the key of its row, and of the group that must be open. */
export interface ActivePlace {
  rowKey: string;
  group?: string;
}

type Groups = ReturnType<typeof useConversationSidebarData>;

/** Undefined while the list does not hold it. */
export function findActivePlace(groups: Groups, activeId: string | null): ActivePlace | undefined {
  if (activeId === null) return undefined;
  const holds = (list: ConversationSummary[]) => list.some(({ id }) => id === activeId);
  if (holds(groups.pinned) || holds(groups.ungrouped)) return { rowKey: activeId };
  const group = listGroups(groups).find(([, list]) => holds(list))?.[0];
  if (group === undefined) return undefined;
  const isOnlyPlace = group === ARCHIVED || groups.inFolders.has(group);
  return { rowKey: isOnlyPlace ? activeId : `${group}/${activeId}`, group };
}

/** The keys of the groups that can be folded, with their conversations. */
export const listGroups = (groups: Groups): [key: string, list: ConversationSummary[]][] => [
  [ARCHIVED, groups.archived],
  ...groups.inFolders,
  ...[...groups.inProjects].map(([name, list]): [string, ConversationSummary[]] => [`project:${name}`, list]),
  ...groups.scheduledGroups.map(({ jobId, conversations }): [string, ConversationSummary[]] => [
    `schedule:${jobId}`,
    conversations,
  ]),
  ['schedule:', groups.ofDeletedJobs],
  ...groups.channelGroups.map(({ platform, conversations }): [string, ConversationSummary[]] => [
    `channel:${platform}`,
    conversations,
  ]),
];
