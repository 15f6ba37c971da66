import { useEffect, useRef, useState } from 'react';

import type { CreateJobPayload, JobEditResult, ScheduleJob } from '../../../shared/types/schedule';
import { isRecord } from '../../../shared/values';
import { offerJobUndo } from '../components/schedules/offer-job-undo';
import { draftName } from '../components/schedules/schedule-fields';
import { getLanguage } from '../lib/language';
import { reportUnsaved } from '../lib/report-unsaved';
import { readDraft } from '../services/drafts';
import { useLoaded } from './useLoaded';

/** An open form; one without a job creates a new one. */
interface OpenForm {
  /** A React key: another form starts anew. */
  key: number;
  job?: ScheduleJob;
  /** Why the job was refused. */
  error?: string;
}

async function loadSchedules() {
  const { api } = window;
  const [jobs, section, models] = await Promise.all([
    api.scheduleList(),
    api.getConfig('schedule'),
    api.getModels(),
  ]);
  return {
    jobs: jobs ?? [],
    models: models ?? [],
    isEnabled: !isRecord(section) || section.enabled !== false,
  };
}

/** Reports runs, too: each changes its job. */
export const followScheduledJobs = (changed: () => void) => window.internal.onScheduledJobsChanged(changed);

const hasDraft = (job?: ScheduleJob) => readDraft(draftName(job)) !== undefined;

/** The scheduled jobs, what can be done with them, and the form for one of them. Every failure is reported here. */
export function useSchedulesWorkspace() {
  const { value, hasFailed, reload } = useLoaded(loadSchedules, followScheduledJobs);
  const { jobs, models = [], isEnabled = true } = value ?? {};
  const [form, setForm] = useState<OpenForm>();
  const openings = useRef(0);
  const pane = useRef<HTMLDivElement>(null);
  const hasReopened = useRef(false);

  /** A form with unsaved text opens by itself when the person returns to the view. */
  useEffect(() => {
    if (!jobs || hasReopened.current) return;
    hasReopened.current = true;
    const job = hasDraft() ? undefined : jobs.find((candidate) => hasDraft(candidate));
    if (job || hasDraft()) setForm((opened) => opened ?? { key: openings.current, job });
  }, [jobs]);

  const change = async (request: Promise<unknown>) => {
    try {
      await request;
      await reload();
    } catch (error) {
      reportUnsaved(error);
    }
  };
  /** The focused button is gone then, and the keyboard would start at the top of the window again. */
  const focusPane = () => pane.current?.focus({ preventScroll: true });
  const closeForm = () => {
    setForm(undefined);
    focusPane();
  };

  return {
    /** Undefined until they are loaded. */
    jobs,
    models,
    isEnabled,
    hasFailed,
    reload,
    /** Of the element that takes the focus when a form closes or a job is deleted. */
    pane,

    form,
    openForm: (job?: ScheduleJob) => setForm({ key: ++openings.current, job }),
    closeForm,
    /** For another job, which has the focus by now. What was typed is there again when the form is opened anew. */
    leaveForm: () => setForm(undefined),
    /** Resolves with whether the job was accepted. A refused one stays in the form. */
    submitForm: async (payload: CreateJobPayload): Promise<boolean> => {
      if (!form) return false;
      const { key, job } = form;
      const { api } = window;
      setForm({ key, job }); // the same error appears anew
      let answer: JobEditResult;
      try {
        answer = await (job ? api.scheduleUpdate(job.id, payload) : api.scheduleCreate(payload));
      } catch (error) {
        reportUnsaved(error);
        return false;
      }
      const isCurrent = key === openings.current; // another form may be open by now
      if (answer?.success === false) {
        if (isCurrent) setForm({ key, job, error: answer.error });
        return false;
      }
      if (isCurrent) closeForm();
      await reload();
      return true;
    },

    pauseJob: (id: string) => change(window.api.schedulePause(id)),
    resumeJob: (id: string) => change(window.api.scheduleResume(id)),
    deleteJob: async (job: ScheduleJob, onRestored = () => {}) => {
      const deleted = window.api.scheduleDelete(job.id).then(() =>
        offerJobUndo(job, getLanguage(), async () => {
          await reload();
          onRestored();
        }),
      );
      await change(deleted);
      focusPane();
    },
    toggleEnabled: () => change(window.api.scheduleToggleEnabled(!isEnabled)),
  };
}
