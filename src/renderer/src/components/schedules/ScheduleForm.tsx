/*
 * Form for creating a scheduled job or editing one. The job is turned into text fields once, edits
 * go into a draft, and on submit readFields turns the fields into a payload or names the error to
 * show. The payload then goes to onSubmit through draft.save, while cancelling drops the draft and
 * closes the form. Only the input for the chosen kind of schedule is rendered, and the skills row
 * fills in once their list has loaded.
 */
import { CircleAlert } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';

import type { CreateJobPayload, ScheduleJob } from '../../../../shared/types/schedule';
import type { ModelConfig } from '../../../../shared/types/settings';
import type { SkillListItem } from '../../../../shared/types/skills';
import { useDraft } from '../../hooks/useDraft';
import { localeOf, useText, useLanguage } from '../../lib/language';
import { showInFull } from '../../lib/show-in-full';
import { Button } from '../ui/Button';
import { Checkbox } from '../ui/Checkbox';
import { Input, Select, Textarea } from '../ui/Input';
import { ModelOptions } from '../ui/ModelOptions';
import { FormRow } from '../ui/Section';
import { SegmentedControl } from '../ui/SegmentedControl';
import { draftName, type FieldError, readFields, toFields } from './schedule-fields';
import { SCHEDULE_FORM_TEXT } from './schedule-form-texts';
import { SkillChips } from './SkillChips';

interface ScheduleFormProps {
  models: ModelConfig[];
  /** The job to edit; none for a new one. Give the form a new `key` when it changes. */
  job?: ScheduleJob;
  /**
   * Called here by the cancel button only; the form does not call it after a successful submit.
   */
  onClose: () => void;
  /** Resolves with whether the job was accepted. */
  onSubmit: (payload: CreateJobPayload) => Promise<boolean>;
}

/** Shown in the flow of the page, not over it. */
export function ScheduleForm({ models, job, onClose, onSubmit }: ScheduleFormProps) {
  const language = useLanguage();
  const text = SCHEDULE_FORM_TEXT[language];
  // Computed at the first render and then kept, so a different job prop would not reach the
  // fields. This is why the form needs a new key for another job.
  const [stored] = useState(() => toFields(job));
  // Undefined for a new job, so the inputs get no stored value to be compared with.
  const saved = job && stored;
  const draft = useDraft(draftName(job), stored);
  const { value: fields, change: edit } = draft;
  // Holds the key of a message in SCHEDULE_FORM_TEXT, not the message itself, so the error follows
  // a change of language.
  const [error, setError] = useState<FieldError>();
  // Undefined until the list has arrived, and no chips are rendered before that. With an empty
  // list in the meantime, SkillChips would show every selected skill as a missing one, by its id
  // instead of its name.
  const [skills, setSkills] = useState<SkillListItem[]>();
  const form = useRef<HTMLFormElement>(null);
  // Gives submit access to the validity state of the input, which the value in fields does not
  // carry.
  const startAt = useRef<HTMLInputElement>(null);
  // A ref and not state, because a second click must see the change at once, before any new
  // render.
  const isSubmitting = useRef(false);
  // The draft has to be dropped explicitly, or the abandoned edits would not be discarded on
  // closing.
  const cancel = () => {
    draft.drop();
    onClose();
  };

  // Runs once after mounting. Focus goes to the first input, the name, without scrolling, so that
  // showInFull alone decides the scroll position.
  useEffect(() => {
    form.current?.querySelector('input')?.focus({ preventScroll: true });
    showInFull(form.current);
    // A failed call or an answer that is no array counts as an empty list. The row then still
    // renders, and skills that the job has selected remain visible and can be taken out.
    window.api.skillList().then(
      (list) => setSkills(Array.isArray(list) ? list : []),
      () => setSkills([]),
    );
  }, []);

  // The form has noValidate, so the browser checks nothing by itself before this runs. The fields
  // are read first, then the start date is checked, and only then is the submission locked; an
  // early return for bad input therefore leaves the form ready for another try.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setError(undefined);
    // A string is the key of an error text; anything else is the payload to send.
    const payload = readFields(fields, job);
    if (typeof payload === 'string') return setError(payload);
    // A date without a time reads as empty, and the job would run before it.
    if (startAt.current?.reportValidity() === false) return undefined;
    if (isSubmitting.current) return undefined; // a double click must not create two jobs
    isSubmitting.current = true;
    // The finally resets the lock after a refusal or a rejection too; without it, one failed
    // attempt would block every later one until the form is mounted again.
    await draft.save(() => onSubmit(payload)).finally(() => (isSubmitting.current = false));
    return undefined;
  };

  return (
    <form
      ref={form}
      noValidate
      onSubmit={(event) => void submit(event)}
      autoComplete="off"
      className="flex scroll-my-6 flex-col gap-5"
    >
      <h3 className="text-lg font-semibold">{job ? text.formTitleEdit : text.formTitle}</h3>
      <FormRow label={text.nameLabel}>
        <Input
          stored={saved?.name}
          value={fields.name}
          placeholder={text.namePlaceholder}
          onChange={({ target }) => edit({ name: target.value })}
        />
      </FormRow>
      <FormRow label={text.scheduleLabel}>
        <SegmentedControl
          value={fields.kind}
          options={[
            { value: 'cron', label: text.scheduleCron },
            { value: 'every', label: text.scheduleEvery },
            { value: 'at', label: text.scheduleAt },
          ]}
          onChange={(kind) => edit({ kind })}
        />
      </FormRow>
      {fields.kind === 'cron' && (
        <FormRow label={text.cronLabel}>
          <Input
            className="font-mono"
            spellCheck={false}
            stored={saved?.cron}
            value={fields.cron}
            placeholder={text.cronPlaceholder}
            onChange={({ target }) => edit({ cron: target.value })}
          />
          <Hint>{text.cronHint}</Hint>
        </FormRow>
      )}
      {fields.kind === 'every' && (
        <FormRow label={text.everyLabel}>
          <Input
            type="number"
            min={1}
            className="max-w-40"
            stored={saved?.everyMinutes}
            value={fields.everyMinutes}
            placeholder={text.everyPlaceholder}
            onChange={({ target }) => edit({ everyMinutes: target.value })}
          />
        </FormRow>
      )}
      {fields.kind === 'at' && (
        <FormRow label={text.atLabel}>
          <Input
            type="datetime-local"
            lang={localeOf(language)}
            className="max-w-60"
            stored={saved?.at}
            value={fields.at}
            onChange={({ target }) => edit({ at: target.value })}
          />
        </FormRow>
      )}
      <FormRow label={text.promptLabel}>
        <Textarea
          rows={5}
          stored={saved?.prompt}
          value={fields.prompt}
          placeholder={text.promptPlaceholder}
          onChange={({ target }) => edit({ prompt: target.value })}
        />
        <Hint>{text.vaultHint}</Hint>
      </FormRow>
      <ModelRow models={models} modelId={fields.modelId} onChange={(modelId) => edit({ modelId })} />
      <FormRow label={text.optionsLabel}>
        <div className="flex flex-wrap gap-x-6 gap-y-2">
          <Checkbox checked={fields.writeToFile} onCheckedChange={(writeToFile) => edit({ writeToFile })}>
            {text.optionWriteFile}
          </Checkbox>
          <Checkbox checked={fields.notify} onCheckedChange={(notify) => edit({ notify })}>
            {text.optionNotify}
          </Checkbox>
        </div>
        {fields.writeToFile && <p className="text-xs text-muted-foreground">{text.writeFileHint}</p>}
      </FormRow>
      <FormRow label={text.skillsLabel} description={text.skillsHint}>
        {skills && (
          <SkillChips
            skills={skills}
            selected={fields.skillIds}
            none={text.noSkills}
            onChange={(skillIds) => edit({ skillIds })}
          />
        )}
      </FormRow>
      <FormRow label={text.startAtLabel}>
        <Input
          ref={startAt}
          type="datetime-local"
          lang={localeOf(language)}
          className="max-w-60"
          stored={saved?.startAt}
          value={fields.startAt}
          onChange={({ target }) => edit({ startAt: target.value })}
        />
        <Hint>{text.startAtHint}</Hint>
      </FormRow>
      {error && <ErrorText>{text[error]}</ErrorText>}
      <div className="flex gap-2">
        <Button type="submit">{job ? text.save : text.create}</Button>
        <Button variant="outline" onClick={cancel}>
          {text.cancel}
        </Button>
      </div>
    </form>
  );
}

interface ModelRowProps {
  models: ModelConfig[];
  modelId: string;
  /**
   * Receives the id of a model, or an empty string for the default model.
   */
  onChange: (modelId: string) => void;
}

/**
 * Hidden when there is nothing to choose from. A stored model may also be known by its name at the endpoint, or have been
 * deleted.
 */
function ModelRow({ models, modelId, onChange }: ModelRowProps) {
  const text = useText(SCHEDULE_FORM_TEXT);
  // Embedding models cannot answer a prompt, so they are neither offered nor counted.
  const chatModels = models.filter(({ kind }) => kind !== 'embedding');
  // The id is tried across the whole list before modelId, so an exact id wins over an earlier
  // model whose modelId happens to be the same. The Select gets the id of the match, which lets a
  // value stored as modelId still pick its option.
  const chosen =
    chatModels.find((model) => model.id === modelId) ?? chatModels.find((model) => model.modelId === modelId);
  // An empty modelId stands for the default, so it never counts as gone.
  const isGone = modelId !== '' && !chosen;
  // With a single chat model and an empty modelId the row is hidden. If the stored value matches
  // no model, it is shown even then, because the person could otherwise neither see the lost
  // choice nor replace it.
  if (chatModels.length < 2 && !isGone) return null;
  return (
    <FormRow label={text.modelLabel}>
      <Select value={chosen?.id ?? modelId} onChange={({ target }) => onChange(target.value)}>
        <option value="">{text.modelDefault}</option>
        {isGone && <option value={modelId}>{text.modelGone}</option>}
        <ModelOptions models={chatModels} />
      </Select>
    </FormRow>
  );
}

/**
 * Small print under an input, limited to a plain string.
 */
const Hint = ({ children }: { children: string }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
);

/** Scrolls into view, because the button that caused it may be far away. */
export const ErrorText = ({ children }: { children: string }) => (
  <p
    ref={showInFull}
    role="alert"
    className="flex scroll-mt-6 scroll-mb-20 items-start gap-2 text-sm text-destructive"
  >
    <CircleAlert className="mt-0.5 size-4 shrink-0" aria-hidden />
    <span className="min-w-0 break-words whitespace-pre-line">{children}</span>
  </p>
);
