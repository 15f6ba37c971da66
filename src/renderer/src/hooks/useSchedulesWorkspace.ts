import { useCallback, useEffect, useMemo, useState } from 'react';

import type { ConversationSummary } from '../../../shared/types/conversations';
import type { CreateJobPayload, JobEditResult, ScheduleJob } from '../../../shared/types/schedule';
import type { ModelConfig } from '../../../shared/types/settings';
import { groupConversationsBySchedule } from '../lib/conversation-grouping';

/** The state of the schedules screen. */
export function useSchedulesWorkspace() {
  const [jobs, setJobs] = useState<ScheduleJob[]>();
  const [conversations, setConversations] = useState<ConversationSummary[]>();
  const [models, setModels] = useState<ModelConfig[]>([]);
  const [selectedJobId, selectJob] = useState<string | null>(null);

  const loadJobs = useCallback(() => listOrNone(window.api.scheduleList()).then(setJobs), []);
  const loadConversations = useCallback(
    () => listOrNone(window.api.conversationList()).then(setConversations),
    [],
  );
  const reload = useCallback(async () => {
    await Promise.all([loadJobs(), loadConversations(), listOrNone(window.api.getModels()).then(setModels)]);
  }, [loadJobs, loadConversations]);
  useEffect(() => void reload(), [reload]);
  useEffect(() => window.unfinishedWork.onScheduledJobsChanged(() => void reload()), [reload]);

  const groupedConversations = useMemo(
    () => groupConversationsBySchedule(conversations ?? [], jobs ?? []),
    [conversations, jobs],
  );

  /** Returns whether the main process has accepted the change. */
  const edit = async (request: Promise<JobEditResult>): Promise<boolean> => {
    const answer = await request;
    if (answer?.success === false) return false;
    await loadJobs();
    return true;
  };

  return {
    jobs: jobs ?? [],
    conversations: conversations ?? [],
    hasLoadedJobs: jobs !== undefined,
    hasLoadedConversations: conversations !== undefined,
    groupedConversations,
    models,
    selectedJobId,
    selectedJob: jobs?.find(({ id }) => id === selectedJobId),
    selectJob,
    reload,
    createJob: (payload: CreateJobPayload) => edit(window.api.scheduleCreate(payload)),
    updateJob: (id: string, payload: CreateJobPayload) => edit(window.api.scheduleUpdate(id, payload)),
    pauseJob: async (id: string) => {
      await window.api.schedulePause(id);
      await loadJobs();
    },
    resumeJob: async (id: string) => {
      await window.api.scheduleResume(id);
      await loadJobs();
    },
    deleteJob: async (id: string) => {
      await window.api.scheduleDelete(id);
      selectJob((selected) => (selected === id ? null : selected));
      await Promise.all([loadJobs(), loadConversations()]);
    },
  };
}

const listOrNone = <Item>(request: Promise<Item[]>): Promise<Item[]> =>
  request.then(
    (list) => list ?? [],
    () => [],
  );
