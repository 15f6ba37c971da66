import { Eye } from 'lucide-react';
import { type Dispatch, memo, type ReactNode, type SetStateAction, useCallback } from 'react';

import { useText } from '../../../lib/language';
import { showInFull } from '../../../lib/show-in-full';
import { Checkbox } from '../../ui/Checkbox';
import { Input } from '../../ui/Input';
import { allModels, filteredModels, type ModelChoice, toggleModel } from './model-choice';
import { PICKER_TEXT } from './picker-text';

interface ModelPickerProps {
  choice: ModelChoice;
  onChange: Dispatch<SetStateAction<ModelChoice>>;
  /** How many are ticked, in words. */
  count: string;
  /** Beside the heading. */
  action?: ReactNode;
  /** Adds each model's context size and whether it reads pictures. */
  showsDetails?: boolean;
}

/** A searchable checklist of models; renders nothing while there are none. */
export function ModelPicker({ choice, onChange, count, action, showsDetails }: ModelPickerProps) {
  const text = useText(PICKER_TEXT);
  const toggle = useCallback((id: string) => onChange((latest) => toggleModel(latest, id)), [onChange]);
  if (allModels(choice).length === 0) return null;
  const rows = filteredModels(choice);
  return (
    <div
      ref={showInFull}
      role="group"
      aria-label={text.selectModels}
      className="flex min-w-0 flex-col gap-1.5"
    >
      <div className="flex flex-wrap items-center justify-between gap-x-3">
        <span className="text-sm font-medium">{text.selectModels}</span>
        {action}
      </div>
      <Input
        type="search"
        aria-label={text.searchModels}
        placeholder={text.searchModels}
        value={choice.modelSearch}
        onChange={({ target }) => onChange((latest) => ({ ...latest, modelSearch: target.value }))}
      />
      <div
        // As high as the unfiltered list needs, so that the dialog keeps its height during a search.
        style={{ height: `calc(${allModels(choice).length} * 1.75rem + 10px)` }}
        className="max-h-[min(13rem,calc(var(--window-height)*0.4))] min-h-16 overflow-y-auto rounded-md border p-1"
      >
        {rows.map(({ id, contextLength, supportsVision }, place) => (
          <ModelRow
            key={place} // no id: some endpoints list a model twice
            id={id}
            isTicked={choice.selectedModelIds.has(id)}
            added={choice.addedModelIds.has(id) ? text.added : undefined}
            onToggle={toggle}
            contextLength={showsDetails ? contextLength : undefined}
            supportsVision={showsDetails && supportsVision}
          />
        ))}
        {rows.length === 0 && (
          <p className="px-2 py-4 text-center text-sm text-muted-foreground">{text.noModels}</p>
        )}
      </div>
      <p role="status" className="text-xs text-muted-foreground tabular-nums">
        {count}
      </p>
    </div>
  );
}

interface ModelRowProps {
  id: string;
  isTicked: boolean;
  /** Says that the provider has this model already. */
  added?: string;
  onToggle: (id: string) => void;
  contextLength?: number;
  supportsVision?: boolean;
}

/** Memoized, because some providers offer hundreds of models. */
const ModelRow = memo(({ id, isTicked, added, onToggle, contextLength, supportsVision }: ModelRowProps) => (
  <Checkbox
    checked={isTicked || added !== undefined}
    disabled={added !== undefined}
    onCheckedChange={() => onToggle(id)}
    className="rounded-sm px-2 py-1 hover:bg-accent [&>span:last-child]:flex-1"
  >
    <span className="flex items-center gap-2">
      <span className="min-w-0 flex-1 truncate font-mono text-xs leading-5">{id}</span>
      {added && <span className="text-2xs text-faint">{added}</span>}
      {contextLength && (
        <span className="text-2xs text-faint tabular-nums">{Math.round(contextLength / 1000)}K</span>
      )}
      {supportsVision && <Eye className="size-3.5 text-muted-foreground" />}
    </span>
  </Checkbox>
));
