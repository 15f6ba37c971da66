/*
 * Renders the card of one job: a header with its actions and a grid of facts about schedule,
 * model, runs and prompt. It keeps no state; the buttons call the handlers passed in, and a
 * changed job arrives as a new prop. Wording for times and statuses comes from the format-schedule
 * helpers, while AskedModel looks up the model in the model lists. Fact gives the entries of the
 * grid their common layout.
 */
import { Clock, Pause, Pencil, Play, Sparkles, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';

import { describeFailure } from '../../../../shared/describe-failure';
import { chatModelOf } from '../../../../shared/model-choice';
import type { ScheduleJob } from '../../../../shared/types/schedule';
import { classNames } from '../../lib/class-names';
import { useLanguage, useText } from '../../lib/language';
import { useModelLists } from '../../services/model-lists';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import {
  brokenOff,
  formatNextRun,
  formatSchedule,
  formatTime,
  nameModel,
  STATUS_TONE,
  statusLabel,
  statusOf,
} from './format-schedule';
import { SCHEDULE_TEXT } from './schedule-texts';

interface JobDetailsProps {
  job: ScheduleJob;
  /** Whether jobs run at all. */
  isEnabled: boolean;
  /**
   * The header has one button for both pausing and resuming, so only one of these two handlers is
   * attached at a time.
   */
  onPause: () => void;
  onResume: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** The card of one job. */
export function JobDetails({ job, isEnabled, onPause, onResume, onEdit, onDelete }: JobDetailsProps) {
  const language = useLanguage();
  const text = SCHEDULE_TEXT[language];
  // A job may come without skillIds; the empty default makes the length check below work and
  // leaves the skills row out.
  const { skillIds = [], startAt, lastResult } = job;
  // Taken from the stored status, not from statusOf, so the button still offers the right action
  // for this job while isEnabled is false.
  const isActive = job.status === 'active';
  // Any ending gets a badge beside the last run. The error box needs more: the ending must be
  // 'failed' and lastResult must carry an error.
  const ending = brokenOff(job);
  return (
    <section className="ui-card">
      <header className="flex flex-wrap items-start gap-x-4 gap-y-2 border-b py-3 pr-3 pl-4">
        <h3 className="min-w-0 flex-[1_1_12rem] self-center text-lg font-semibold break-words">{job.name}</h3>
        <div className="flex flex-wrap gap-1">
          <Button variant="ghost" size="sm" onClick={isActive ? onPause : onResume}>
            {isActive ? <Pause /> : <Play />}
            {isActive ? text.pause : text.resume}
          </Button>
          <Button variant="ghost" size="sm" onClick={onEdit}>
            <Pencil />
            {text.edit}
          </Button>
          <Button variant="ghost" size="sm" className="text-destructive" onClick={onDelete}>
            <Trash2 />
            {text.delete}
          </Button>
        </div>
      </header>
      <dl className="grid grid-cols-2 gap-x-6 gap-y-4 p-4">
        <Fact icon={<Clock />} label={text.schedule}>
          {formatSchedule(job.schedule, language)}
        </Fact>
        <Fact label={text.model}>{job.modelId ? <AskedModel wanted={job.modelId} /> : '—'}</Fact>
        <Fact label={text.lastRun}>
          <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
            {formatTime(job.lastRunAt, language, text.never)}
            {statusOf(job, isEnabled) === 'missed' && <Badge tone="destructive">{text.statusMissed}</Badge>}
            {ending && <Badge tone={STATUS_TONE[ending]}>{statusLabel(ending, language)}</Badge>}
          </span>
        </Fact>
        <Fact label={text.nextRun}>{formatNextRun(job, isEnabled, language)}</Fact>
        {ending === 'failed' && lastResult?.error && (
          <div className="col-span-2 rounded-md bg-destructive/10 px-3 py-2 text-sm break-words whitespace-pre-wrap text-destructive select-text">
            {describeFailure(lastResult.error, language)}
          </div>
        )}
        {skillIds.length > 0 && (
          <Fact icon={<Sparkles />} label={text.skills} wide>
            <span className="flex flex-wrap gap-1.5">
              {skillIds.map((id) => (
                <Badge key={id} className="block max-w-full truncate leading-5">
                  {id}
                </Badge>
              ))}
            </span>
          </Fact>
        )}
        {startAt && (
          <Fact label={text.startAt} wide>
            {formatTime(startAt, language, text.never)}
          </Fact>
        )}
        <Fact label={text.prompt} wide>
          <span className="leading-relaxed whitespace-pre-wrap">{job.prompt}</span>
        </Fact>
      </dl>
    </section>
  );
}

/** The model that the next run asks: another one when the model of the job was deleted. */
function AskedModel({ wanted }: { wanted: string }) {
  const text = useText(SCHEDULE_TEXT);
  const lists = useModelLists();
  const asked = chatModelOf(lists, wanted);
  // With no model to ask, the stored id is shown as it stands, so the row still says what the job
  // was set to.
  if (!asked) return wanted;
  // The stored value may be either the id or the modelId of a model, so both are compared. If
  // wanted is 'm1' and asked has id 'a' and modelId 'm1', nothing is gone; if asked has id 'b' and
  // modelId 'x', another model stands in and the note appears.
  const isGone = asked.id !== wanted && asked.modelId !== wanted;
  return (
    <>
      {nameModel(asked, lists.providers)}
      {isGone && <span className="mt-1 block text-xs text-warning">{text.modelGone}</span>}
    </>
  );
}

interface FactProps {
  label: string;
  icon?: ReactNode;
  /** Across both columns. */
  wide?: boolean;
  children: ReactNode;
}

/**
 * The div around dt and dd makes the pair one cell of the grid. Its min-w-0 lets the cell shrink
 * below the width of its content, so that long words break instead of widening the column.
 */
const Fact = ({ label, icon, wide, children }: FactProps) => (
  <div className={classNames('min-w-0', wide && 'col-span-2')}>
    <dt className="flex items-center gap-1.5 text-xs text-muted-foreground [&>svg]:size-3">
      {icon}
      {label}
    </dt>
    <dd className="mt-1 text-sm break-words select-text">{children}</dd>
  </div>
);
