import { X } from 'lucide-react';
import { type Dispatch, type SetStateAction, useEffect, useRef } from 'react';

import { useDraft } from '../../../hooks/useDraft';
import { isComposing } from '../../../lib/composing';
import { useText } from '../../../lib/language';
import { keepDraft, readDraft } from '../../../services/drafts';
import { Button } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { addManualModel, type ModelChoice, type ModelKind, removeManualModel } from './model-choice';
import { PICKER_TEXT } from './picker-text';

interface ManualModelsProps {
  /** Of the typed and added models, which outlive a reload but not the dialog. */
  draftName: string;
  choice: ModelChoice;
  onChange: Dispatch<SetStateAction<ModelChoice>>;
}

const NONE: ModelChoice['manualModels'] = [];
const PARTS = ['typed', 'kind', 'added'];

/** Includes the ID that was typed and not added yet: who saves the dialog wants that model, too. */
export function withTypedModel(choice: ModelChoice, draftName: string): ModelChoice {
  const [typed = '', kind = 'chat'] = PARTS.map((part) => readDraft(`${draftName}:${part}`));
  return addManualModel(choice, typed as string, kind as ModelKind);
}

/** For models that the endpoint does not list. */
export function ManualModels({ draftName, choice, onChange }: ManualModelsProps) {
  const text = useText(PICKER_TEXT);
  const field = useRef<HTMLInputElement>(null);
  const typed = useDraft(`${draftName}:typed`, '');
  const added = useDraft(`${draftName}:added`, NONE);
  const kind = useDraft<ModelKind>(`${draftName}:kind`, 'chat');

  useEffect(() => {
    const kept = (readDraft(`${draftName}:added`) ?? NONE) as ModelChoice['manualModels'];
    for (const { id, kind } of kept) onChange((before) => addManualModel(before, id, kind));
    return () => {
      for (const part of PARTS) keepDraft(`${draftName}:${part}`, undefined);
    };
  }, [draftName, onChange]);

  const add = () => {
    const next = withTypedModel(choice, draftName);
    if (next === choice) return;
    onChange(next);
    added.change(next.manualModels);
    typed.drop();
    field.current?.focus();
  };
  const remove = (id: string) => {
    onChange((before) => removeManualModel(before, id));
    added.change((before) => before.filter((model) => model.id !== id));
    field.current?.focus();
  };

  return (
    <div role="group" aria-label={text.manualModelLabel} className="flex min-w-0 flex-col gap-1.5">
      <div>
        <div className="text-sm font-medium">{text.manualModelLabel}</div>
        <p className="text-xs text-muted-foreground">{text.manualKindHint}</p>
      </div>
      <div className="flex flex-wrap gap-2">
        <Select
          aria-label={text.manualKindHint}
          data-tip={text.manualKindHint}
          data-tip-side="top"
          className="w-28"
          value={kind.value}
          onChange={({ target }) => kind.change(target.value as ModelKind)}
        >
          <option value="chat">{text.kindChat}</option>
          <option value="embedding">{text.kindEmbedding}</option>
        </Select>
        <Input
          ref={field}
          aria-label={text.manualModelLabel}
          placeholder={text.manualModelPlaceholder}
          spellCheck={false}
          className="flex-[1_1_10rem] font-mono"
          value={typed.value}
          onChange={({ target }) => typed.change(target.value)}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && !isComposing(event)) add();
          }}
        />
        <Button variant="outline" disabled={!typed.value.trim()} onClick={add}>
          {text.addModel}
        </Button>
      </div>
      {choice.manualModels.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {choice.manualModels.map(({ id }) => (
            <li
              key={id}
              className="flex h-6 max-w-full items-center gap-1 rounded-full bg-muted pr-1 pl-2.5 font-mono text-xs"
            >
              <span className="truncate">{id}</span>
              <button
                type="button"
                aria-label={`× ${id}`}
                onClick={() => remove(id)}
                className="grid size-4 shrink-0 place-items-center rounded-full text-muted-foreground hover:bg-accent hover:text-accent-foreground"
              >
                <X className="size-3" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
