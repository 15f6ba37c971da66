/*
 * Shows the chosen model on a button and lists the chat models, grouped by provider, in a popover.
 * Only the open state lives here; a choice goes to the parent through onSelect and comes back as
 * selectedModelId. Without a chat model the button leads straight to the settings. Focus really
 * moves through the entries here, unlike in the searchable lists, because no field needs to keep
 * it.
 */
import { Check, ChevronDown, Settings, Star } from 'lucide-react';
import { Fragment, useState } from 'react';

import { sayPreset } from '../../../../../../shared/preset-words';
import type { ModelConfig, ProviderConfig } from '../../../../../../shared/types/settings';
import { moveFocusWithArrows } from '../../../../lib/arrow-focus';
import { classNames } from '../../../../lib/class-names';
import { useLanguage } from '../../../../lib/language';
import { Button } from '../../../ui/Button';
import { Popover } from '../../../ui/Popover';
import { ProviderIcon } from '../../../ui/ProviderIcon';
import { groupModels } from './group-models';

const TEXT = {
  en: { setUp: 'Set up a model', manage: 'Manage models...', gone: 'Model' },
  zh: { setUp: '配置模型', manage: '管理模型...', gone: '模型' },
};

const ENTRY = 'ui-menu-item w-full text-left hover:bg-accent focus-visible:bg-primary/12';

export interface ModelSelectorProps {
  models: ModelConfig[];
  /**
   * Needed only for the headings; models without a known provider are still listed.
   */
  providers: ProviderConfig[];
  /** Empty when there is none. */
  selectedModelId: string;
  /**
   * Gets the star, whatever is selected: star and check mark may be on different rows.
   */
  defaultModelId: string;
  onSelect: (id: string) => void;
  onOpenSettings: () => void;
}

/** Chooses the model that answers from the next message on. */
export function ModelSelector({
  models,
  providers,
  selectedModelId,
  defaultModelId,
  onSelect,
  onOpenSettings,
}: ModelSelectorProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const [isOpen, setIsOpen] = useState(false);
  // Models without a kind count as chat models; only those marked as embedding are left out.
  const chatModels = models.filter(({ kind }) => kind !== 'embedding');
  // Must stay below the hooks, which have to run on each render, with models or without.
  if (chatModels.length === 0) {
    return (
      <Button variant="ghost" size="sm" className="px-2 text-xs" onClick={onOpenSettings}>
        <Settings /> {text.setUp}
      </Button>
    );
  }
  const groups = groupModels(chatModels, providers);
  // Builds a click handler rather than acting at once: choose(() => onSelect(id)) runs during
  // rendering, onSelect only on the click. Each way out through an entry closes the popover, the
  // one to the settings included.
  const choose = (act: () => void) => () => {
    setIsOpen(false);
    act();
  };

  // The selected entry takes the focus when the list opens, so the arrow keys start from there. A
  // heading appears only with several groups, as a single one has nothing to be told apart from.
  // The button looks its name up in all models, not just the chat models.
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      side="top"
      className="max-h-[min(20rem,var(--radix-popover-content-available-height))] w-max max-w-100 min-w-64 overflow-y-auto p-1"
      trigger={
        <Button variant="ghost" size="sm" className="max-w-42.5 min-w-0 px-2 text-xs">
          <span className="truncate">
            {models.find(({ id }) => id === selectedModelId)?.name ?? text.gone}
          </span>
          <ChevronDown
            className={classNames('transition-transform @max-md:hidden', isOpen && 'rotate-180')}
          />
        </Button>
      }
    >
      <div onKeyDown={moveFocusWithArrows}>
        {groups.map(({ providerId, provider, presetId, models: own }) => (
          <Fragment key={providerId}>
            {provider && groups.length > 1 && (
              <div className="flex items-center gap-1.5 px-2 pt-2 pb-1 text-2xs font-medium text-faint">
                <ProviderIcon providerId={presetId} size={11} /> {sayPreset(provider.name, language)}
              </div>
            )}
            {own.map(({ id, name }) => (
              <button
                key={id}
                type="button"
                autoFocus={id === selectedModelId}
                aria-pressed={id === selectedModelId}
                className={ENTRY}
                onClick={choose(() => onSelect(id))}
              >
                <Check className={id === selectedModelId ? 'text-primary' : 'invisible'} />
                <span className="min-w-0 truncate">{name}</span>
                {id === defaultModelId && <Star className="size-3 fill-current text-warning" />}
              </button>
            ))}
          </Fragment>
        ))}
        <hr className="my-1" />
        <button type="button" className={ENTRY} onClick={choose(onOpenSettings)}>
          <Settings /> {text.manage}
        </button>
      </div>
    </Popover>
  );
}
