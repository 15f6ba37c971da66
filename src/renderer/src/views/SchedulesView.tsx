import { CalendarClock } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';

import type { ConversationSummary } from '../../../shared/types/conversations';
import type { ScheduleJob } from '../../../shared/types/schedule';
import type { Language } from '../../../shared/types/settings';
import { JobDetails } from '../components/schedules/JobDetails';
import { JobList } from '../components/schedules/JobList';
import { RunHistory } from '../components/schedules/RunHistory';
import { SCHEDULE_TEXT } from '../components/schedules/schedule-texts';
import { ErrorText, ScheduleForm } from '../components/schedules/ScheduleForm';
import { EmptyState } from '../components/ui/EmptyState';
import { groupConversationsBySchedule } from '../hooks/chat/conversation-grouping';
import { useSchedulesWorkspace } from '../hooks/useSchedulesWorkspace';

interface SchedulesViewProps {
  language: Language;
  onOpenConversation: (id: string) => void;
}

/** The scheduled jobs, and the conversations that their runs have made. */
export function SchedulesView({ language, onOpenConversation }: SchedulesViewProps) {
  const text = SCHEDULE_TEXT[language];
  const { jobs, form, ...workspace } = useSchedulesWorkspace();
  const runs = useRuns(jobs);
  const [selectedJobId, selectJob] = useState<string | null>(null);
  const selectedJob = jobs?.find(({ id }) => id === selectedJobId);

  const content = () => {
    if (form) {
      return (
        <>
          <ScheduleForm
            key={form.key}
            language={language}
            models={workspace.models}
            job={form.job}
            onClose={workspace.closeForm}
            onSubmit={workspace.submitForm}
          />
          {form.error !== undefined && <ErrorText>{text.formFailed}</ErrorText>}
        </>
      );
    }
    if (!selectedJob) {
      return <EmptyState className="my-auto" icon={<CalendarClock />} title={text.selectPrompt} />;
    }
    const { id } = selectedJob;
    return (
      <>
        <JobDetails
          language={language}
          job={selectedJob}
          onPause={() => void workspace.pauseJob(id)}
          onResume={() => void workspace.resumeJob(id)}
          onEdit={() => workspace.openForm(selectedJob)}
          onDelete={() => void workspace.deleteJob(selectedJob, () => selectJob(id))}
        />
        <RunHistory
          key={id}
          language={language}
          runs={runs?.[id] ?? []}
          isLoading={!runs}
          onOpen={onOpenConversation}
        />
      </>
    );
  };

  return (
    <div className="flex h-full">
      <JobList
        language={language}
        jobs={jobs ?? []}
        isLoading={!jobs}
        selectedJobId={selectedJobId}
        onSelect={selectJob}
        onAdd={() => workspace.openForm()}
      />
      <div
        ref={workspace.pane}
        tabIndex={-1}
        className="min-w-0 flex-1 overflow-y-auto outline-none [scrollbar-gutter:stable]"
      >
        <div className="mx-auto flex min-h-full max-w-3xl flex-col gap-6 p-6">{content()}</div>
      </div>
    </div>
  );
}

/** The conversations of each job; undefined until they are loaded. */
function useRuns(jobs: ScheduleJob[] | undefined): Record<string, ConversationSummary[]> | undefined {
  const [conversations, setConversations] = useState<ConversationSummary[]>();
  useEffect(() => {
    window.api.conversationList().then(
      (list) => setConversations(list ?? []),
      () => setConversations((shown) => shown ?? []),
    );
  }, [jobs]); // a run changes its job, too
  return useMemo(
    () => conversations && jobs && groupConversationsBySchedule(conversations, jobs),
    [conversations, jobs],
  );
}
