/*
 * Shows a form for one stored model and hands the changes to `onSave`. The outer component takes
 * the model and a key from `useOpening` and mounts the inner one under that key, so a new key
 * starts the form afresh. The inner one turns the model into text fields, collects typing in a
 * draft, and converts the draft back with `toEdits` when it is stored. A context window that looks
 * like thousands written short puts a question between Save and storing.
 */
import { useId, useState } from 'react';

import type { ModelConfig } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useLastWhile, useOpening } from '../../../hooks/useOpening';
import { useSaving } from '../../../hooks/useSaving';
import { useText } from '../../../lib/language';
import type { ModelEdits } from '../../../services/model-list-changes';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { Input, Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { Toggle } from '../../ui/Toggle';
import { CountInput } from './CountInput';
import { MODEL_EDIT_TEXT } from './model-dialog-texts';
import { meantContextWindow, type ModelFields, toEdits, toFields } from './model-fields';

interface ModelEditDialogProps {
  open: boolean;
  model: ModelConfig | null;
  /** Resolves with whether the model was saved; the person has been told of a failure. */
  onSave: (edits: ModelEdits) => Promise<boolean>;
  onClose: () => void;
}

/** Changes one stored model. */
export function ModelEditDialog({ open, model, ...rest }: ModelEditDialogProps) {
  const opening = useOpening(open, model);
  // Nothing is rendered until there is a model. A changed key remounts the form, which discards
  // the doubted number and the fields read at mount.
  return opening.subject && <OpenDialog key={opening.key} open={open} model={opening.subject} {...rest} />;
}

function OpenDialog({ open, model, onSave, onClose }: ModelEditDialogProps & { model: ModelConfig }) {
  const text = useText(MODEL_EDIT_TEXT);
  const visionId = useId();
  // Read once at mount, so a `model` prop that changes while the form is mounted does not replace
  // the starting values.
  const [stored] = useState(() => toFields(model));
  const draft = useForm(stored);
  const { change: edit } = draft;
  const fields = useLastWhile(open, draft.value);
  const { isSaving, save } = useSaving(open);
  // `changed` is spread last, so it wins over what was typed: with 128 in the field, the suggested
  // answer stores '128000' without going through the draft first. Called bare, it stores the draft
  // as typed.
  const store = (changed: Partial<ModelFields> = {}) =>
    void save(() => draft.save((typed) => onSave(toEdits(model, { ...typed, ...changed }))));
  // Undefined unless the typed number is suspiciously small, such as 128 for 128,000; for an
  // embedding model it is undefined whatever the field holds.
  const meant = meantContextWindow(fields);
  // Holds the text for which Save was pressed, not a flag. The question shows only while the field
  // still reads the same, so once 128 is doubted, typing another number hides it until Save is
  // pressed again.
  const [doubted, setDoubted] = useState('');
  const cancel = () => {
    draft.drop();
    onClose();
  };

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
          stored={stored.contextWindow}
          value={fields.contextWindow}
          placeholder={text.contextWindowPlaceholder}
          onChange={(contextWindow) => edit({ contextWindow })}
        />
        {meant && doubted === fields.contextWindow && (
          <div role="alert" className="flex flex-col gap-2 text-sm">
            {text.tooSmall(fields.contextWindow, meant.toLocaleString('en'))}
            <div className="flex gap-2">
              <Button autoFocus size="sm" onClick={() => store({ contextWindow: String(meant) })}>
                {text.useMeant(meant.toLocaleString('en'))}
              </Button>
              <Button variant="outline" size="sm" onClick={() => store()}>
                {text.keepTyped(fields.contextWindow)}
              </Button>
            </div>
          </div>
        )}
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

  // Both groups of rows read the same draft, so a context window typed for a chat model is still
  // there after switching to embedding and back.
  const embeddingRows = (
    <FormRow label={text.embeddingDims}>
      <CountInput
        stored={stored.embeddingDims}
        value={fields.embeddingDims}
        placeholder={text.embeddingDimsPlaceholder}
        onChange={(embeddingDims) => edit({ embeddingDims })}
      />
      <p className="text-xs text-muted-foreground">{text.embeddingDimsHint}</p>
    </FormRow>
  );

  // Save stores directly only when the context window raises no doubt; otherwise it records the
  // doubted text, and the two buttons in the alert do the storing. A name of blanks alone keeps
  // Save disabled.
  return (
    <Dialog
      open={open}
      onClose={cancel}
      title={text.edit}
      dismissable={false}
      footer={
        <>
          <Button variant="outline" onClick={cancel}>
            {text.cancel}
          </Button>
          <Button
            disabled={isSaving || !fields.name.trim()}
            onClick={() => (meant ? setDoubted(fields.contextWindow) : store())}
          >
            {text.save}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <FormRow label={text.displayName}>
          <Input
            stored={stored.name}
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
