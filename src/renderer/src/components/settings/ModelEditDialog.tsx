/*
 * Lets a person edit a copy of one model's values in a dialog. The outer component settles which
 * model is meant and mounts the inner one under a key; the inner one turns the model into form
 * fields, changes them through a single edit function and shows the rows that fit the chosen kind.
 * Nothing leaves the form until Save, when toEdits gets the stored model together with the fields
 * and its result goes to onSave.
 */
import { useId, useState } from 'react';

import type { Language, ModelConfig } from '../../../../shared/types/settings';
import type { ModelEdits } from '../../services/model-list-changes';
import { Button } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { Input, Select } from '../ui/Input';
import { FormRow } from '../ui/Section';
import { Toggle } from '../ui/Toggle';
import { MODEL_EDIT_TEXT } from './model-dialog-texts';
import { CountInput } from './models/CountInput';
import { type ModelFields, toEdits, toFields } from './models/model-fields';
import { useOpening } from './useOpening';
import { useSaving } from './useSaving';

interface ModelEditDialogProps {
  open: boolean;
  model: ModelConfig | null;
  /** Resolves when the model is saved, or when the person has been told of the failure. */
  onSave: (edits: ModelEdits) => Promise<void>;
  onClose: () => void;
  language: Language;
}

/** Changes one stored model. */
export function ModelEditDialog({ open, model, ...rest }: ModelEditDialogProps) {
  const opening = useOpening(open, model);
  // Without a subject nothing is rendered. The form reads the model only when it mounts, so a new
  // key is what makes it start afresh; under the same key, another model would appear with the
  // fields of the one before.
  return opening.subject && <OpenDialog key={opening.key} open={open} model={opening.subject} {...rest} />;
}

function OpenDialog({
  open,
  model,
  onSave,
  onClose,
  language,
}: ModelEditDialogProps & { model: ModelConfig }) {
  const text = MODEL_EDIT_TEXT[language];
  // Ties the label and the hint to the toggle, and keeps their ids unique on the page.
  const visionId = useId();
  // Read once, at mount: if the model changes while the dialog stands, what the person typed is
  // not overwritten.
  const [fields, setFields] = useState(() => toFields(model));
  const { isSaving, save } = useSaving(open);
  // Spreads the fields of the current render, so changes that belong to one event must go into one
  // call; a second call before the next render would drop the first.
  const edit = (changed: Partial<ModelFields>) => setFields({ ...fields, ...changed });

  // Shown for each kind but embedding. The values live in fields, not in the rows, so switching
  // the kind to embedding and back does not lose a role or context window already entered.
  const chatRows = (
    <>
      <FormRow label={text.role}>
        <Select
          value={fields.role}
          onChange={({ target }) => edit({ role: target.value as ModelFields['role'] })}
        >
          <option value="primary">{text.primary}</option>
          <option value="secondary">{text.secondary}</option>
        </Select>
      </FormRow>
      <FormRow label={text.contextWindow}>
        <CountInput
          value={fields.contextWindow}
          placeholder={text.contextWindowPlaceholder}
          onChange={(contextWindow) => edit({ contextWindow })}
        />
      </FormRow>
      <div className="flex items-start gap-4">
        <label htmlFor={visionId} className="min-w-0 flex-1">
          <span className="block text-sm font-medium">{text.supportsVision}</span>
          <span id={`${visionId}hint`} className="block text-xs text-muted-foreground">
            {text.supportsVisionHint}
          </span>
        </label>
        <Toggle
          id={visionId}
          aria-label={text.supportsVision}
          aria-describedby={`${visionId}hint`}
          on={fields.supportsVision}
          onClick={() => edit({ supportsVision: !fields.supportsVision })}
        />
      </div>
    </>
  );

  // Takes the place of the chat rows, so role, context window and vision cannot be changed while
  // the kind is embedding.
  const embeddingRows = (
    <FormRow label={text.embeddingDims}>
      <CountInput
        value={fields.embeddingDims}
        placeholder={text.embeddingDimsPlaceholder}
        onChange={(embeddingDims) => edit({ embeddingDims })}
      />
      <p className="text-xs text-muted-foreground">{text.embeddingDimsHint}</p>
    </FormRow>
  );

  // Save is disabled while a save is running and while the name is blank, so a name of spaces
  // alone cannot be sent. Cancel only calls onClose and passes no edits on.
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={text.edit}
      dismissable={false}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {text.cancel}
          </Button>
          <Button
            disabled={isSaving || !fields.name.trim()}
            onClick={() => void save(() => onSave(toEdits(model, fields)))}
          >
            {text.save}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <FormRow label={text.displayName}>
          <Input
            value={fields.name}
            placeholder={text.displayPlaceholder}
            onChange={({ target }) => edit({ name: target.value })}
          />
        </FormRow>
        <FormRow label={text.kind}>
          <Select
            value={fields.kind}
            onChange={({ target }) => edit({ kind: target.value as ModelFields['kind'] })}
          >
            <option value="chat">{text.kindChat}</option>
            <option value="embedding">{text.kindEmbedding}</option>
          </Select>
          {fields.kind === 'embedding' && (
            <p className="text-xs text-muted-foreground">{text.kindEmbeddingHint}</p>
          )}
        </FormRow>
        {fields.kind === 'embedding' ? embeddingRows : chatRows}
      </div>
    </Dialog>
  );
}
