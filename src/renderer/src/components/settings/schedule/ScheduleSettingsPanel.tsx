/*
 * Shows the scheduled jobs with their global switch and a form for adding or editing one. The
 * jobs, the form state and the calls that change them come from useSchedulesWorkspace; this
 * component only lays them out and words the errors. Opening the form without a job creates one,
 * and a card's edit button passes its job to the same openForm.
 */
import { Clock, Plus } from 'lucide-react';

import { describeFailure } from '../../../../../shared/describe-failure';
import { useSchedulesWorkspace } from '../../../hooks/useSchedulesWorkspace';
import { useLanguage } from '../../../lib/language';
import { ErrorText, ScheduleForm } from '../../schedules/ScheduleForm';
import { Button } from '../../ui/Button';
import { ListRow } from '../../ui/ListRow';
import { LoadFailure } from '../../ui/LoadFailure';
import { Toggle } from '../../ui/Toggle';
import { EmptyBox } from '../EmptyBox';
import { JobCard } from './JobCard';
import { SCHEDULE_PANEL_TEXT } from './schedule-panel-texts';

/** The switch for all scheduled jobs, and the jobs. */
export function ScheduleSettingsPanel() {
  const language = useLanguage();
  const text = SCHEDULE_PANEL_TEXT[language];
  // Jobs is undefined until a list is there, which is not the same as an empty list: the hint that
  // there are no tasks needs a length of exactly 0, and is also hidden while the form is open.
  const { jobs, form, ...workspace } = useSchedulesWorkspace();

  // An error is compared with undefined, so an empty one still shows its heading, worded for an
  // update if the form holds a job and for a creation otherwise. The form is keyed by form.key, so
  // a new key mounts it afresh and discards what was typed. The section takes a ref and a tabIndex
  // of -1, so it can be focused from code without being a tab stop. Deleting passes the whole job,
  // not just its id.
  return (
    <section ref={workspace.pane} tabIndex={-1} className="flex flex-col gap-4 outline-none">
      <div>
        <header className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <h3 className="flex flex-auto items-center gap-2 text-base font-semibold whitespace-nowrap">
            <Clock className="size-4 text-primary" aria-hidden />
            {text.title}
          </h3>
          <span className="flex items-center gap-2 text-sm">
            {text.globalToggle}
            <Toggle
              on={workspace.isEnabled}
              aria-label={text.globalToggle}
              onClick={() => void workspace.toggleEnabled()}
            />
          </span>
          <Button size="sm" onClick={() => workspace.openForm()}>
            <Plus />
            {text.addTask}
          </Button>
        </header>
        <p className="mt-1 text-sm text-muted-foreground">{text.desc}</p>
      </div>
      {form?.error !== undefined && (
        <ErrorText>{`${form.job ? text.errorUpdate : text.errorCreate}: ${describeFailure(form.error, language)}`}</ErrorText>
      )}
      {form && (
        <div className="ui-card animate-rise-in p-4">
          <ScheduleForm
            key={form.key}
            models={workspace.models}
            job={form.job}
            onClose={workspace.closeForm}
            onSubmit={workspace.submitForm}
          />
        </div>
      )}
      {workspace.hasFailed && <LoadFailure onRetry={() => void workspace.reload()} />}
      {jobs?.length === 0 && !form && <EmptyBox dashed>{text.noTasks}</EmptyBox>}
      {jobs && jobs.length > 0 && (
        <ul className="flex flex-col gap-2">
          {jobs.map((job) => (
            <ListRow key={job.id}>
              <JobCard
                job={job}
                isEnabled={workspace.isEnabled}
                onPause={(id) => void workspace.pauseJob(id)}
                onResume={(id) => void workspace.resumeJob(id)}
                onEdit={workspace.openForm}
                onDelete={() => void workspace.deleteJob(job)}
              />
            </ListRow>
          ))}
        </ul>
      )}
    </section>
  );
}
