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
  const keyIn = (lists: Iterable<readonly [key: string, list: ConversationSummary[]]>) =>
    [...lists].find(([, list]) => holds(list))?.[0];

  if (holds(groups.pinned) || holds(groups.ungrouped)) return { rowKey: activeId };
  const folder = holds(groups.archived) ? ARCHIVED : keyIn(groups.inFolders);
  if (folder !== undefined) return { rowKey: activeId, group: folder };
  const group = keyIn([
    ...[...groups.inProjects].map(([name, list]) => [`project:${name}`, list] as const),
    ...groups.scheduledGroups.map(
      ({ jobId, conversations }) => [`schedule:${jobId}`, conversations] as const,
    ),
    ['schedule:', groups.ofDeletedJobs],
    ...groups.channelGroups.map(
      ({ platform, conversations }) => [`channel:${platform}`, conversations] as const,
    ),
  ]);
  return group === undefined ? undefined : { rowKey: `${group}/${activeId}`, group };
}
