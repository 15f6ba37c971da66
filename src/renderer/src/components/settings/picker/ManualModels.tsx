/*
 * Renders a text field, a kind selector and an Add button for model IDs typed by hand, with the
 * added ones as removable chips below. It holds nothing but a reference to the input: the typed
 * text, its kind and the chips live in the parent's ModelChoice, and changes go back as updater
 * functions. Which IDs are accepted is decided by the functions of model-choice.
 */
import { X } from 'lucide-react';
import { type Dispatch, type SetStateAction, useRef } from 'react';

import { isComposing } from '../../../lib/composing';
import { useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { type ModelChoice, type ModelKind, removeManualModel, withTypedModel } from './model-choice';
import { PICKER_TEXT } from './picker-text';

interface ManualModelsProps {
  choice: ModelChoice;
  onChange: Dispatch<SetStateAction<ModelChoice>>;
}

/** For models that the endpoint does not list. */
export function ManualModels({ choice, onChange }: ManualModelsProps) {
  const text = useText(PICKER_TEXT);
  const field = useRef<HTMLInputElement>(null);
  // Merges into the state that is current when React applies the update, not into the one of this
  // render, so that a change made in between, such as a newly fetched list, is not overwritten.
  const edit = (part: Partial<ModelChoice>) => onChange((before) => ({ ...before, ...part }));
  // withTypedModel finds the typed ID and its kind in the state, so it can be passed as the
  // updater itself. An accepted ID empties the field; one that is already listed leaves the choice
  // and the text as they were. The focus returns to the input for the next ID.
  const add = () => {
    onChange(withTypedModel);
    field.current?.focus();
  };
  // The clicked button disappears together with its chip, so the focus moves to the input instead
  // of getting lost.
  const remove = (id: string) => {
    onChange((before) => removeManualModel(before, id));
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
          value={choice.typedModelKind}
          onChange={({ target }) => edit({ typedModelKind: target.value as ModelKind })}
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
          value={choice.typedModelId}
          onChange={({ target }) => edit({ typedModelId: target.value })}
          onKeyDown={(event) => {
            // While an input method is composing, Enter only confirms the suggested characters and
            // must not add a half-typed ID. Enter on an empty field does get through, and
            // addManualModel ignores it.
            if (event.key === 'Enter' && !isComposing(event)) add();
          }}
        />
        <Button variant="outline" disabled={!choice.typedModelId.trim()} onClick={add}>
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
