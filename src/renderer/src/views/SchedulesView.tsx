import { CalendarClock } from 'lucide-react';
import { useRef, useState } from 'react';

import type { CreateJobPayload, ScheduleJob } from '../../../shared/types/schedule';
import type { Language } from '../../../shared/types/settings';
import { JobDetails } from '../components/schedules/JobDetails';
import { JobList } from '../components/schedules/JobList';
import { offerUndo } from '../components/schedules/offer-undo';
import { RunHistory } from '../components/schedules/RunHistory';
import { formDrafts } from '../components/schedules/schedule-fields';
import { SCHEDULE_TEXT } from '../components/schedules/schedule-texts';
import { ErrorText, ScheduleFormDialog } from '../components/schedules/ScheduleFormDialog';
import { EmptyState } from '../components/ui/EmptyState';
import { useSchedulesWorkspace } from '../hooks/useSchedulesWorkspace';
import { reportUnsaved } from '../lib/report-unsaved';

interface SchedulesViewProps {
  language: Language;
  onOpenConversation: (id: string) => void;
}

/** An open form; one without a job creates a new one. */
interface OpenForm {
  key: number;
  job?: ScheduleJob;
  hasFailed?: boolean;
}

/** The scheduled jobs, and the conversations that their runs have made. */
export function SchedulesView({ language, onOpenConversation }: SchedulesViewProps) {
  const text = SCHEDULE_TEXT[language];
  const workspace = useSchedulesWorkspace();
  const { selectedJob } = workspace;
  const [form, setForm] = useState<OpenForm>();
  const openings = useRef(0);
  const pane = useRef<HTMLDivElement>(null);

  const openForm = (job?: ScheduleJob) => setForm({ key: ++openings.current, job });
  // The focused button is gone then, and the keyboard would start at the top of the window again.
  const focusPane = () => pane.current?.focus({ preventScroll: true });
  const closeForm = () => {
    setForm(undefined);
    focusPane();
  };
  const deleteJob = async (job: ScheduleJob) => {
    await workspace.deleteJob(job.id);
    offerUndo(job, language, async () => {
      await workspace.reload();
      workspace.selectJob(job.id);
    });
    focusPane();
  };
  const submit = async (payload: CreateJobPayload) => {
    if (!form) return;
    const { key, job } = form;
    setForm({ key, job }); // the same error appears anew
    const isSaved = await (job ? workspace.updateJob(job.id, payload) : workspace.createJob(payload));
    if (isSaved) formDrafts.delete(job?.id);
    if (key !== openings.current) return; // another form may be open by now
    if (isSaved) closeForm();
    else setForm({ key, job, hasFailed: true });
  };

  const content = () => {
    if (form) {
      return (
        <>
          <ScheduleFormDialog
            key={form.key}
            language={language}
            models={workspace.models}
            job={form.job}
            onClose={closeForm}
            onSubmit={(payload) => submit(payload).catch(reportUnsaved)}
          />
          {form.hasFailed && <ErrorText>{text.formFailed}</ErrorText>}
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
          onPause={() => void workspace.pauseJob(id).catch(reportUnsaved)}
          onResume={() => void workspace.resumeJob(id).catch(reportUnsaved)}
          onEdit={() => openForm(selectedJob)}
          onDelete={() => void deleteJob(selectedJob).catch(reportUnsaved)}
        />
        <RunHistory
          key={id}
          language={language}
          runs={workspace.groupedConversations[id] ?? []}
          isLoading={!workspace.hasLoadedConversations}
          onOpen={onOpenConversation}
        />
      </>
    );
  };

  return (
    <div className="flex h-full">
      <JobList
        language={language}
        jobs={workspace.jobs}
        isLoading={!workspace.hasLoadedJobs}
        selectedJobId={workspace.selectedJobId}
        onSelect={workspace.selectJob}
        onAdd={() => openForm()}
      />
      <div
        ref={pane}
        tabIndex={-1}
        className="min-w-0 flex-1 overflow-y-auto outline-none [scrollbar-gutter:stable]"
      >
        <div className="mx-auto flex min-h-full max-w-3xl flex-col gap-6 p-6">{content()}</div>
      </div>
    </div>
  );
}
