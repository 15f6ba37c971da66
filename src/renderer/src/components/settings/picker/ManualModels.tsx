import { X } from 'lucide-react';
import { type Dispatch, type SetStateAction, useRef, useState } from 'react';

import type { Language } from '../../../../../shared/types/settings';
import { isComposing } from '../../../lib/composing';
import { Button } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { addManualModel, type ModelChoice, type ModelKind, removeManualModel } from './model-choice';
import { PICKER_TEXT } from './picker-text';

interface ManualModelsProps {
  choice: ModelChoice;
  onChange: Dispatch<SetStateAction<ModelChoice>>;
  language: Language;
}

/** For models that the endpoint does not list. */
export function ManualModels({ choice, onChange, language }: ManualModelsProps) {
  const text = PICKER_TEXT[language];
  const field = useRef<HTMLInputElement>(null);
  const [modelId, setModelId] = useState('');
  const [kind, setKind] = useState<ModelKind>('chat');

  const add = () => {
    const added = addManualModel(choice, modelId, kind);
    if (added === choice) return;
    onChange(added);
    setModelId('');
    field.current?.focus();
  };
  const remove = (id: string) => {
    onChange((latest) => removeManualModel(latest, id));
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
          value={kind}
          onChange={({ target }) => setKind(target.value as ModelKind)}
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
          value={modelId}
          onChange={({ target }) => setModelId(target.value)}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && !isComposing(event)) add();
          }}
        />
        <Button variant="outline" disabled={!modelId.trim()} onClick={add}>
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
