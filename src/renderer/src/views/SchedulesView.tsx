/*
 * Sets a list of jobs beside a pane that holds the open form, a prompt to choose a job, or the
 * chosen job with its runs, in this order of precedence. The workspace hook keeps the jobs, the
 * form and the actions on them; only the selected id is kept here, so closing the form returns to
 * the job chosen before. The runs are loaded apart from the jobs, and each of the two loads has
 * its own failure message and its own retry.
 */
import { CalendarClock, ChevronLeft } from 'lucide-react';
import { useMemo, useState } from 'react';
import { flushSync } from 'react-dom';

import { describeFailure } from '../../../shared/describe-failure';
import type { ScheduleJob } from '../../../shared/types/schedule';
import { JobDetails } from '../components/schedules/JobDetails';
import { JobList } from '../components/schedules/JobList';
import { RunHistory } from '../components/schedules/RunHistory';
import { SCHEDULE_TEXT } from '../components/schedules/schedule-texts';
import { ErrorText, ScheduleForm } from '../components/schedules/ScheduleForm';
import { IconButton } from '../components/ui/Button';
import { EmptyState } from '../components/ui/EmptyState';
import { LoadFailure } from '../components/ui/LoadFailure';
import { groupConversationsBySchedule } from '../hooks/chat/conversation-grouping';
import { useLoaded } from '../hooks/useLoaded';
import { followScheduledJobs, useSchedulesWorkspace } from '../hooks/useSchedulesWorkspace';
import { useLanguage } from '../lib/language';

interface SchedulesViewProps {
  /**
   * Receives the id of the conversation that a run has made.
   */
  onOpenConversation: (id: string) => void;
}

/** The scheduled jobs, and the conversations that their runs have made. */
export function SchedulesView({ onOpenConversation }: SchedulesViewProps) {
  const language = useLanguage();
  const text = SCHEDULE_TEXT[language];
  const { jobs, form, ...workspace } = useSchedulesWorkspace();
  const history = useRuns(jobs);
  const [selectedJobId, selectJob] = useState<string | null>(null);
  // Found by id on each render, so a reloaded job shows its new state, and one that is gone leaves
  // the prompt to choose another.
  const selectedJob = jobs?.find(({ id }) => id === selectedJobId);

  // Called as a plain function. Used as a component it would be a new type on each render, and the
  // form would be mounted anew and lose its state.
  const content = () => {
    if (form) {
      // The key gives another form its own fresh fields. The comparison with undefined lets an
      // error of any other value, even an empty one, still be shown.
      return (
        <>
          <ScheduleForm
            key={form.key}
            models={workspace.models}
            job={form.job}
            onClose={workspace.closeForm}
            onSubmit={workspace.submitForm}
          />
          {form.error !== undefined && (
            <ErrorText>{`${text.formFailed}\n${describeFailure(form.error, language)}`}</ErrorText>
          )}
        </>
      );
    }
    if (!selectedJob) {
      return <EmptyState className="my-auto" icon={<CalendarClock />} title={text.selectPrompt} />;
    }
    const { id } = selectedJob;
    const backToList = () => {
      flushSync(() => selectJob(null)); // a hidden list cannot take the focus
      // id still names the job that was just left, so the focus returns to its row.
      document.querySelector<HTMLElement>(`.schedules [data-job="${id}"]`)?.focus();
    };
    // The back button is there for narrow windows only. In a wide one it is hidden and cannot take
    // the focus, despite autoFocus.
    return (
      <>
        <IconButton label={text.back} className="-mt-3 -mb-4 -ml-3 sm:hidden" onClick={backToList} autoFocus>
          <ChevronLeft />
        </IconButton>
        <JobDetails
          job={selectedJob}
          isEnabled={workspace.isEnabled}
          onPause={() => void workspace.pauseJob(id)}
          onResume={() => void workspace.resumeJob(id)}
          onEdit={() => workspace.openForm(selectedJob)}
          onDelete={() => void workspace.deleteJob(selectedJob, () => selectJob(id))}
        />
        {history.hasFailed ? (
          <LoadFailure onRetry={() => void history.reload()} />
        ) : (
          <RunHistory
            key={id}
            runs={history.runs?.[id] ?? []}
            isLoading={!history.runs}
            onOpen={onOpenConversation}
          />
        )}
      </>
    );
  };

  // `|| undefined` removes data-open altogether when nothing is open. The styles ask only whether
  // the attribute is there, so "false" would count as open.
  return (
    // A narrow window shows either the list or the chosen task.
    <div
      className="schedules group/schedules flex h-full"
      data-open={Boolean(form ?? selectedJob) || undefined}
    >
      <JobList
        jobs={jobs ?? []}
        isEnabled={workspace.isEnabled}
        isLoading={!jobs}
        failure={
          workspace.hasFailed && <LoadFailure className="p-4" onRetry={() => void workspace.reload()} />
        }
        selectedJobId={selectedJobId}
        onSelect={(id) => {
          // The form goes before the selected job in content, so the new choice would stay behind
          // it if it were left open.
          workspace.leaveForm();
          selectJob(id);
        }}
        onAdd={() => workspace.openForm()}
      />
      <div
        ref={workspace.pane}
        tabIndex={-1}
        className="min-w-0 flex-1 overflow-y-auto outline-none [scrollbar-gutter:stable] max-sm:not-group-data-open/schedules:hidden"
      >
        <div className="mx-auto flex min-h-full max-w-3xl flex-col gap-6 p-6">{content()}</div>
      </div>
    </div>
  );
}

/** The conversations of each job; `runs` is undefined until they are loaded. */
function useRuns(jobs: ScheduleJob[] | undefined) {
  const {
    value: conversations,
    hasFailed,
    reload,
  } = useLoaded(async () => window.api.conversationList(), followScheduledJobs);
  // Stays undefined until both the conversations and the jobs are there, which the history shows
  // as loading. After that, a job without runs gets an empty list.
  const runs = useMemo(
    () => conversations && jobs && groupConversationsBySchedule(conversations, jobs),
    [conversations, jobs],
  );
  return { runs, hasFailed, reload };
}
