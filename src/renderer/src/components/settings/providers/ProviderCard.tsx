/*
 * Shows one provider as a card: icon, name, number of models, status and address, with buttons to
 * add models, edit and delete. The card keeps no state and changes nothing itself. The count and
 * the status come from the parent, and the buttons call the parent's handlers, so any confirmation
 * before deleting has to happen there.
 */
import { Pencil, RefreshCw, Trash2 } from 'lucide-react';

import { matchProviderPreset } from '../../../../../shared/model-presets';
import { sayPreset } from '../../../../../shared/preset-words';
import type { ProviderConfig } from '../../../../../shared/types/settings';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { plural } from '../../../lib/plural';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { ProviderIcon } from '../../ui/ProviderIcon';

const en = {
  enabled: 'Enabled',
  // A function, because the English noun changes with the number; plural takes care of that.
  models: (count: number) => plural(count, 'model'),
  edit: 'Edit',
  delete: 'Delete',
  addModels: 'Add Models',
  disabled: 'Disabled',
};

const zh: typeof en = {
  enabled: '已启用',
  // Chinese nouns have no plural form, so the number is simply put in front. The parameter gets
  // its type from en.
  models: (count) => `${count} 个模型`,
  edit: '编辑',
  delete: '删除',
  addModels: '添加模型',
  disabled: '已禁用',
};

const TEXT = { en, zh };

interface ProviderCardProps {
  provider: ProviderConfig;
  modelCount: number;
  /**
   * Decides the whole look: 'connected' gives the coloured bar, the success badge and full
   * opacity, while 'idle' dims the card and reads "Disabled". The card does not look at the
   * provider's own enabled flag, so the parent has to keep the two in step.
   */
  status: 'connected' | 'idle';
  onEdit: () => void;
  onDelete: () => void;
  /**
   * Belongs to the button with the circular arrows, which is labelled "Add Models".
   */
  onAddModels: () => void;
}

export function ProviderCard({
  provider,
  modelCount,
  status,
  onEdit,
  onDelete,
  onAddModels,
}: ProviderCardProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const isConnected = status === 'connected';
  // The icon follows the address and not the name, so it stays when a provider is renamed. An
  // address without a preset gives an empty ID, and ProviderIcon then has to cope with that.
  const presetId = matchProviderPreset(provider.baseURL)?.id ?? '';
  return (
    <div
      className={classNames(
        'relative flex flex-wrap items-center gap-x-2 overflow-hidden rounded-md border bg-popover py-2.5 pr-2 pl-4',
        !isConnected && 'opacity-60',
      )}
    >
      {isConnected && <span className="absolute inset-y-0 left-0 w-[3px] bg-primary" />}
      <div className="min-w-0 flex-[1_1_10rem]">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <div className="flex max-w-full items-center gap-2">
            <ProviderIcon providerId={presetId} size={18} className="shrink-0" />
            <h4 className="min-w-0 truncate text-sm font-medium">{sayPreset(provider.name, language)}</h4>
          </div>
          <Badge>{text.models(modelCount)}</Badge>
          <Badge tone={isConnected ? 'success' : 'neutral'}>
            <span
              className={classNames(
                'size-1.5 rounded-full bg-current',
                isConnected && 'animate-pulse [animation-iteration-count:3]',
              )}
            />
            {isConnected ? text.enabled : text.disabled}
          </Badge>
        </div>
        <p className="mt-1 truncate font-mono text-xs text-muted-foreground">{provider.baseURL}</p>
      </div>
      <div className="ml-auto flex">
        <IconButton label={text.addModels} onClick={onAddModels}>
          <RefreshCw />
        </IconButton>
        <IconButton label={text.edit} onClick={onEdit}>
          <Pencil />
        </IconButton>
        <IconButton label={text.delete} className="text-destructive" onClick={onDelete}>
          <Trash2 />
        </IconButton>
      </div>
    </div>
  );
}
