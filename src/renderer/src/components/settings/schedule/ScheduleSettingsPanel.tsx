import { Clock, Plus } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';

import type { CreateJobPayload, ScheduleJob } from '../../../../../shared/types/schedule';
import type { Language, ModelConfig } from '../../../../../shared/types/settings';
import { isRecord } from '../../../../../shared/values';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { offerUndo } from '../../schedules/offer-undo';
import { formDrafts } from '../../schedules/schedule-fields';
import { ErrorText, ScheduleFormDialog } from '../../schedules/ScheduleFormDialog';
import { Button } from '../../ui/Button';
import { Toggle } from '../../ui/Toggle';
import { EmptyBox } from '../EmptyBox';
import { JobCard } from './JobCard';
import { SCHEDULE_PANEL_TEXT } from './schedule-panel-texts';

/** An open form; one without a job creates a new one. */
interface OpenForm {
  key: number;
  job?: ScheduleJob;
}

interface Loaded {
  jobs: ScheduleJob[];
  models: ModelConfig[];
  isEnabled: boolean;
}

/** The switch for all scheduled jobs, and the jobs. */
export function ScheduleSettingsPanel({ language }: { language: Language }) {
  const text = SCHEDULE_PANEL_TEXT[language];
  const [loaded, setLoaded] = useState<Loaded>();
  const [form, setForm] = useState<OpenForm>();
  const [actionError, setActionError] = useState('');
  const openings = useRef(0);
  const panel = useRef<HTMLElement>(null);
  const { jobs = [], models = [], isEnabled = true } = loaded ?? {};

  const reload = useCallback(async () => {
    const { api } = window;
    const answers = Promise.all([api.scheduleList(), api.getConfig('schedule'), api.getModels()]);
    const [list, section, modelList] = await answers;
    setLoaded({
      jobs: list ?? [],
      models: modelList ?? [],
      isEnabled: !isRecord(section) || section.enabled !== false,
    });
  }, []);
  useEffect(() => {
    const refresh = () => void reload().catch(() => {}); // what is shown stays
    refresh();
    return window.unfinishedWork.onScheduledJobsChanged(refresh);
  }, [reload]);

  const openForm = (job?: ScheduleJob) => setForm({ key: ++openings.current, job });
  const closeForm = () => {
    setForm(undefined);
    panel.current?.focus({ preventScroll: true });
  };
  const submit = async (payload: CreateJobPayload) => {
    if (!form) return;
    const { key, job } = form;
    const { api } = window;
    setActionError(''); // the same error appears anew
    const answer = await (job ? api.scheduleUpdate(job.id, payload) : api.scheduleCreate(payload));
    if (answer?.success === false) {
      return setActionError(`${job ? text.errorUpdate : text.errorCreate}: ${answer.error ?? ''}`);
    }
    formDrafts.delete(job?.id);
    if (key === openings.current) closeForm(); // another form may be open by now
    await reload();
  };
  const change = (request: Promise<unknown>) => void request.then(reload).catch(reportUnsaved);
  const toggle = async () => {
    await window.api.scheduleToggleEnabled(!isEnabled);
    await reload();
  };

  return (
    <section ref={panel} tabIndex={-1} className="flex flex-col gap-4 outline-none">
      <div>
        <header className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <h3 className="flex min-w-0 flex-1 items-center gap-2 text-base font-semibold whitespace-nowrap">
            <Clock className="size-4 text-primary" aria-hidden />
            {text.title}
          </h3>
          <span className="flex items-center gap-2 text-sm">
            {text.globalToggle}
            <Toggle
              on={isEnabled}
              aria-label={text.globalToggle}
              onClick={() => void toggle().catch(reportUnsaved)}
            />
          </span>
          <Button size="sm" onClick={() => openForm()}>
            <Plus />
            {text.addTask}
          </Button>
        </header>
        <p className="mt-1 text-sm text-muted-foreground">{text.desc}</p>
      </div>
      {actionError && <ErrorText>{actionError}</ErrorText>}
      {form && (
        <div className="animate-rise-in rounded-lg border bg-panel p-4 shadow-card">
          <ScheduleFormDialog
            key={form.key}
            language={language}
            models={models}
            job={form.job}
            onClose={closeForm}
            onSubmit={(payload) => submit(payload).catch(reportUnsaved)}
          />
        </div>
      )}
      {loaded && jobs.length === 0 && !form && <EmptyBox dashed>{text.noTasks}</EmptyBox>}
      {jobs.length > 0 && (
        <ul className="flex flex-col gap-2">
          {jobs.map((job) => (
            <li key={job.id}>
              <JobCard
                job={job}
                language={language}
                onPause={(id) => change(window.api.schedulePause(id))}
                onResume={(id) => change(window.api.scheduleResume(id))}
                onEdit={openForm}
                onDelete={(id) =>
                  change(window.api.scheduleDelete(id).then(() => offerUndo(job, language, reload)))
                }
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
