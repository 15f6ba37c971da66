/*
 * Shows one skill as a form, locked when its id names another agent tool. Two copies of the form
 * are held side by side: the loaded one and the edited one. Their difference decides whether there
 * is unsaved work, whether saving is possible and what is kept as a draft. Saving and restoring
 * both wait for the stored skill and then make it the new loaded form. The enabled switch and the
 * category bypass all this and are reported at once through `onMetaChange`.
 */
import { Lock } from 'lucide-react';
import { type ReactNode, useEffect, useId, useMemo, useState } from 'react';

import type { SkillDocument, SkillMeta } from '../../../../shared/types/skills';
import { useSaving } from '../../hooks/useSaving';
import { useLanguage } from '../../lib/language';
import { Button } from '../ui/Button';
import { Input, Select } from '../ui/Input';
import { Toggle } from '../ui/Toggle';
import { PromptField } from './PromptField';
import {
  buildFormFromSkill,
  canSave,
  isSameForm,
  keepTyped,
  keepUnsavedSkill,
  normalizeForm,
  type SkillForm,
} from './skill-form';
import { CATEGORIES, getCategoryLabel, getExternalSource, STAGES } from './skill-labels';
import { PANEL_TEXT } from './skill-texts';
import { SourceBadge } from './SkillBadges';
import { SkillVersions } from './SkillVersions';
import { TagsField } from './TagsField';

interface SkillDetailPanelProps {
  /** False while the sheet slides out: what was discarded must not be kept. */
  isOpen: boolean;
  /** Missing for a new skill. */
  skill?: SkillDocument;
  /** Unsaved text from an earlier visit. */
  draft?: SkillForm;
  /** The person's own settings of this skill. */
  meta?: SkillMeta;
  /** Gets the form as it is and as it was loaded. Returns the stored skill; undefined when it could not be saved. */
  onSave: (form: SkillForm, loaded: SkillForm) => Promise<SkillDocument | undefined>;
  /**
   * Offered only for a stored skill that is neither locked nor a preset.
   */
  onDelete: (skillId: string) => void;
  /**
   * Gets just the setting that changed, such as { enabled: false }, and not the whole `meta`. A
   * category that was reset arrives as undefined.
   */
  onMetaChange: (skillId: string, meta: SkillMeta) => void;
  /** Returns the restored skill; undefined when nothing was restored. */
  onRestore: (skillId: string, timestamp: string) => Promise<SkillDocument | undefined>;
}

/** The form of one skill. Give each opening its own React key. */
export function SkillDetailPanel({
  isOpen,
  skill,
  draft,
  meta,
  onSave,
  onDelete,
  onMetaChange,
  onRestore,
}: SkillDetailPanelProps) {
  const language = useLanguage();
  const text = PANEL_TEXT[language];
  // The initializer runs on the first render only, so a later change of the `skill` prop does not
  // reach the form. After that only a save or a restore replaces this value.
  const [initial, setInitial] = useState(() => buildFormFromSkill(skill));
  // A draft wins over the stored skill, while `initial` still holds the stored one. A draft that
  // differs from it therefore counts as unsaved from the first render.
  const [form, setForm] = useState(draft ?? initial);
  const { isSaving, save } = useSaving(true);
  // Undefined for a new skill, which hides the parts that need a stored one: the switch, the
  // category, the versions and the delete button.
  const skillId = skill?.meta.name;
  // Held here and not in the tags field, so that a tag without its Enter also counts as unsaved
  // work.
  const [typedTag, setTypedTag] = useState('');
  // The form including the half-typed tag: tags ['tea'] with 'soup' typed give ['tea', 'soup'].
  // The memo keeps the same object between renders, otherwise the effect below would run after
  // each of them.
  const whole = useMemo(
    () => (typedTag.trim() ? { ...form, tags: [...form.tags, typedTag] } : form),
    [form, typedTag],
  );
  // Both sides are normalized first, so 'Tea ' against 'Tea' is no change. The prompt is compared
  // untrimmed, so an added blank line there is one.
  const isDirty = !isSameForm(whole, initial);
  // An id like 'claude:tea' gives 'claude' and locks the form. A plain name or 'vault:tea' gives
  // undefined and leaves it editable.
  const source = skillId && getExternalSource(skillId);
  const isLocked = !!source;

  // Runs on each edit, so the draft is up to date whenever the view goes away. A form that was
  // typed back to its loaded state hands over undefined, which takes the place of the earlier
  // draft.
  useEffect(() => {
    if (isOpen) keepUnsavedSkill(isDirty ? { skillId, form: whole, loaded: initial } : undefined);
  }, [isOpen, isDirty, skillId, whole, initial]);

  // Merges into the latest state and not into the form of this render, so two changes in one batch
  // do not undo each other.
  const change = (changes: Partial<SkillForm>) => setForm((current) => ({ ...current, ...changes }));
  const submit = () =>
    save(async () => {
      // Repeats the condition of the save button, because the prompt field calls `submit` too and
      // is not held back by a disabled button.
      if (!isDirty || !canSave(form)) return;
      const stored = await onSave(normalizeForm(form), initial);
      // After a failed save both copies stay as they are, so the text remains unsaved and can be
      // submitted again.
      if (!stored) return;
      const next = buildFormFromSkill(stored);
      setInitial(next);
      // `form` is what was sent when this call began, `current` may be newer. If the description
      // went out as 'Boil' and has become 'Boil water' meanwhile, that field stays and the others
      // take their stored values. Since `initial` is now the stored form, the newer text counts as
      // unsaved again.
      setForm((current) => keepTyped(current, form, next));
    });
  // Unlike `submit`, this replaces the whole form, so edits in its fields give way to the restored
  // version. When nothing was restored, they stay.
  const restore = async (timestamp: string) => {
    const restored = skillId && (await onRestore(skillId, timestamp));
    if (!restored) return;
    setInitial(buildFormFromSkill(restored));
    setForm(buildFormFromSkill(restored));
  };
  // The keys are limited to fields that hold plain text, so one change handler fits them all and
  // the computed key always names a string field.
  const textField = (key: 'name' | 'scenario' | 'description', label: string, placeholder: string) => (
    <Field label={label}>
      {(id) => (
        <Input
          id={id}
          placeholder={placeholder}
          disabled={isLocked}
          value={form[key]}
          onChange={(event) => change({ [key]: event.target.value })}
        />
      )}
    </Field>
  );
  // Only an explicit false switches a skill off. Without `meta`, or without `enabled` in it, the
  // skill is on, and the first click sends false.
  const isOn = meta?.enabled !== false;
  const title = isLocked ? text.viewSkill : text.editSkill;

  return (
    <>
      <div className="flex min-h-13 flex-wrap items-center gap-x-2.5 gap-y-1 border-b py-3 pr-13 pl-5">
        <h2 className="text-lg font-semibold">{skill ? title : text.createSkill}</h2>
        {skillId && (
          <>
            <SourceBadge source={source || 'vault'} />
            <label className="ml-auto flex items-center gap-2 text-sm text-muted-foreground">
              {text.enabled}
              <Toggle
                aria-label={text.enabled}
                on={isOn}
                data-tip={text.switchTip(isOn)}
                onClick={() => onMetaChange(skillId, { enabled: !isOn })}
              />
            </label>
          </>
        )}
        {isLocked && (
          <p className="flex w-full items-center gap-1.5 text-xs text-muted-foreground">
            <Lock className="size-3.5" aria-hidden />
            {text.readOnlyHint}
          </p>
        )}
      </div>

      <div className="scroll-in-margin flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto py-4 pl-5">
        {textField('name', `${text.name} ${text.required}`, 'my-skill')}
        <div className="grid grid-cols-2 gap-3">
          <Field label={text.stage}>
            {(id) => (
              <Select
                id={id}
                disabled={isLocked}
                value={form.stage}
                onChange={(event) => change({ stage: event.target.value })}
              >
                <option value="">{text.notSet}</option>
                {STAGES.map((stage) => (
                  <option key={stage.id} value={stage.id}>
                    {stage.label[language]}
                  </option>
                ))}
              </Select>
            )}
          </Field>
          {textField('scenario', text.scenario, text.scenarioPlaceholder)}
        </div>
        {skillId && (
          <Field label={text.category}>
            {(id) => (
              <CategorySelect
                id={id}
                value={meta?.category ?? ''}
                notSet={text.notSet}
                onChange={(category) => onMetaChange(skillId, { category: category || undefined })}
              />
            )}
          </Field>
        )}
        {textField('description', text.description, text.descriptionPlaceholder)}
        <Field label={text.tags}>
          {() => (
            <TagsField
              label={text.tags}
              placeholder={text.addTag}
              tags={form.tags}
              typed={typedTag}
              onType={setTypedTag}
              onChange={(tags) => change({ tags })}
              disabled={isLocked}
            />
          )}
        </Field>
        <Field label={`${text.promptTemplate} ${text.required}`}>
          {() => (
            <PromptField
              label={text.promptTemplate}
              placeholder={text.promptPlaceholder}
              value={form.promptTemplate}
              onChange={(promptTemplate) => change({ promptTemplate })}
              onSave={() => void submit()}
              disabled={isLocked}
            />
          )}
        </Field>
        {skillId && (
          <SkillVersions
            skillId={skillId}
            revision={initial}
            onRestore={(timestamp) => void restore(timestamp)}
          />
        )}
      </div>

      {!isLocked && (
        <footer className="skill-buttons flex items-center gap-2 border-t px-5 py-3">
          <span role="status" className="mr-auto text-xs text-muted-foreground">
            {isDirty ? text.unsaved : skill && text.saved}
          </span>
          {skillId && !skill?.meta.isPreset && (
            <Button variant="ghost" className="text-destructive" onClick={() => onDelete(skillId)}>
              {text.delete}
            </Button>
          )}
          <Button busy={isSaving} disabled={!isDirty || !canSave(form)} onClick={() => void submit()}>
            {text.save}
          </Button>
        </footer>
      )}
    </>
  );
}

/**
 * Creates an id and passes it to the child, so that a click on the label reaches the control and
 * two fields on a page never share an id. The tags and prompt fields ignore the id and receive the
 * label text themselves.
 */
function Field({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId();
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className="text-sm font-medium">
        {label}
      </label>
      {children(id)}
    </div>
  );
}

interface CategorySelectProps {
  id: string;
  /**
   * A category id, or empty when none is set.
   */
  value: string;
  notSet: string;
  onChange: (category: string) => void;
}

function CategorySelect({ id, value, notSet, onChange }: CategorySelectProps) {
  const language = useLanguage();
  // A category such as 'coding' is not in `CATEGORIES`, so it needs the extra option below;
  // without a matching option the select could not show it. An id that is in neither category list
  // is shown as it stands.
  const isOffered = value === '' || CATEGORIES.some((category) => category.id === value);
  return (
    <Select id={id} value={value} onChange={(event) => onChange(event.target.value)}>
      <option value="">{notSet}</option>
      {CATEGORIES.map((category) => (
        <option key={category.id} value={category.id}>
          {category.label[language]}
        </option>
      ))}
      {/* One that the automatic classification set is shown, but not offered again. */}
      {!isOffered && (
        <option value={value} hidden>
          {getCategoryLabel(value, language)}
        </option>
      )}
    </Select>
  );
}
