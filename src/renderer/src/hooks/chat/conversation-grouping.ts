import type { ConversationSummary } from '../../../../shared/types/conversations';
import type { ScheduleJob } from '../../../../shared/types/schedule';

/** The conversations that the runs of one scheduled job have made. */
export interface ScheduleGroup {
  jobId: string;
  jobName: string;
  conversations: ConversationSummary[];
}

/** The conversations with people on one IM platform. */
export interface ChannelGroup {
  platform: string;
  conversations: ConversationSummary[];
}

type Job = Pick<ScheduleJob, 'id' | 'name'>;

export const belongsToSchedule = ({ scheduledJobId }: ConversationSummary): boolean =>
  Boolean(scheduledJobId);

export const belongsToChannel = ({ channelInfo }: ConversationSummary): boolean =>
  Boolean(channelInfo?.platform);

/** Those that a person began in this window. */
export const filterManualConversations = (list: ConversationSummary[]): ConversationSummary[] =>
  list.filter((conversation) => !belongsToSchedule(conversation) && !belongsToChannel(conversation));

/** The newest first; among equals the given order stays. */
export const newestFirst = (list: ConversationSummary[]): ConversationSummary[] =>
  list.toSorted((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0));

/** By job id. Conversations of a job that is gone are in no group. */
export function groupConversationsBySchedule(
  list: ConversationSummary[],
  jobs: Job[],
): Record<string, ConversationSummary[]> {
  return Object.fromEntries(groupByJob(list, jobs));
}

/** The job that ran last comes first; jobs that never ran are left out. */
export function buildScheduledGroups(list: ConversationSummary[], jobs: Job[]): ScheduleGroup[] {
  const groups = groupByJob(list, jobs);
  return latestFirst(
    jobs.flatMap(({ id, name }) => {
      const conversations = groups.get(id);
      return conversations ? [{ jobId: id, jobName: name, conversations }] : [];
    }),
  );
}

/** What deleted jobs have made, and those of another vault that was at this path before. The newest first. */
export function findConversationsOfDeletedJobs(
  list: ConversationSummary[],
  jobs: Job[],
): ConversationSummary[] {
  const known = new Set(jobs.map(({ id }) => id));
  return newestFirst(list.filter(({ scheduledJobId: id }) => id && !known.has(id)));
}

/** The platform where somebody wrote last comes first. */
export function buildChannelGroups(list: ConversationSummary[]): ChannelGroup[] {
  const groups = groupBy(list, ({ channelInfo }) => channelInfo?.platform);
  return latestFirst([...groups].map(([platform, conversations]) => ({ platform, conversations })));
}

function groupByJob(list: ConversationSummary[], jobs: Job[]): Map<string, ConversationSummary[]> {
  const known = new Set(jobs.map(({ id }) => id));
  return groupBy(list, ({ scheduledJobId: id }) => (id && known.has(id) ? id : undefined));
}

/** The groups in the order in which their keys first appear, each newest first. What has no key is left out. */
export function groupBy(
  list: ConversationSummary[],
  keyOf: (conversation: ConversationSummary) => string | null | undefined,
): Map<string, ConversationSummary[]> {
  const groups = new Map<string, ConversationSummary[]>();
  for (const conversation of list) {
    const key = keyOf(conversation);
    if (!key) continue;
    const group = groups.get(key);
    if (group) group.push(conversation);
    else groups.set(key, [conversation]);
  }
  return new Map([...groups].map(([key, group]) => [key, newestFirst(group)]));
}

const latestFirst = <Group extends { conversations: ConversationSummary[] }>(groups: Group[]): Group[] =>
  groups.toSorted((a, b) => (b.conversations[0]?.updatedAt ?? 0) - (a.conversations[0]?.updatedAt ?? 0));
