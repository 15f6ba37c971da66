/*
 * Draws one model as a card with its name, ID, provider, context size and the actions on it. It
 * keeps no state of its own: the buttons and the role select call handlers from the props, and the
 * card changes when new props arrive. Being the default model alters its colours, adds a star and
 * a badge, and takes away the button that would make it the default.
 */
import { Copy, Eye, Pencil, Star, Trash2, Zap } from 'lucide-react';

import type { ModelConfig } from '../../../../../shared/types/settings';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { IconButton } from '../../ui/Button';
import { Select } from '../../ui/Input';
import { usePassingFocus } from '../../ui/ListRow';

/**
 * `contextDefault` is shown when `contextSize` returns nothing, that is for a missing or zero
 * context window.
 */
const en = {
  default: 'Default',
  primary: 'Primary',
  secondary: 'Secondary',
  role: 'Role',
  setAsDefault: 'Set as Default',
  duplicate: 'Duplicate',
  edit: 'Edit',
  delete: 'Delete',
  contextDefault: '128K context',
  vision: 'Vision',
};

/**
 * `typeof en` makes the compiler reject a missing or misspelt key here.
 */
const zh: typeof en = {
  default: '默认',
  primary: '主模型',
  secondary: '辅助模型',
  role: '角色',
  setAsDefault: '设为默认',
  duplicate: '复制',
  edit: '编辑',
  delete: '删除',
  contextDefault: '128K 上下文',
  vision: '视觉',
};

const TEXT = { en, zh };

interface ModelSettingsCardProps {
  model: ModelConfig;
  /** Empty when the provider is gone. */
  providerName: string;
  isDefault: boolean;
  onEdit: () => void;
  onDelete: () => void;
  /**
   * Reachable only from a card that is neither the default nor an embedding model; in those two
   * cases an empty span takes the button's place.
   */
  onSetDefault: () => void;
  onDuplicate: () => void;
  /**
   * The select shows 'primary' for a model without a role. Picking a role only reports it; the
   * displayed value follows `model.role`.
   */
  onRoleChange: (role: ModelConfig['role']) => void;
}

/**
 * `contextSize` divides by 1000, not 1024, and keeps one decimal unless the number is a whole
 * thousand: 128,000 gives 128K, 32,768 gives 32.8K, and 0 or undefined gives nothing. It and
 * `DefaultButton` are constants declared further down, which works because they are first used
 * when the component renders, after the module has been evaluated.
 */
export function ModelSettingsCard({
  model,
  providerName,
  isDefault,
  onEdit,
  onDelete,
  onSetDefault,
  onDuplicate,
  onRoleChange,
}: ModelSettingsCardProps) {
  const text = useText(TEXT);
  return (
    <div
      className={classNames(
        'flex flex-wrap items-center gap-x-3 gap-y-2 rounded-lg border py-2.5 pr-2 pl-4',
        isDefault ? 'border-primary bg-primary/5' : 'bg-popover',
      )}
    >
      <div className="min-w-0 flex-[1_1_10rem]">
        <div className="flex items-center gap-2">
          {isDefault && <Star className="size-3.5 shrink-0 fill-current text-primary" />}
          <h4 className="min-w-0 truncate text-sm font-medium">{model.name}</h4>
          {isDefault && <Badge tone="primary">{text.default}</Badge>}
        </div>
        <div className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-xs text-muted-foreground">
          <span className="max-w-full truncate font-mono">{model.modelId}</span>
          {providerName && <span className="max-w-full truncate">{providerName}</span>}
          <span className="tabular-nums">{contextSize(model.contextWindow) ?? text.contextDefault}</span>
          {model.supportsVision && (
            <Badge>
              <Eye />
              {text.vision}
            </Badge>
          )}
        </div>
      </div>
      <div className="ml-auto flex flex-wrap items-center gap-x-3 gap-y-1">
        <label className="flex flex-wrap items-center gap-x-2 text-xs whitespace-nowrap text-muted-foreground">
          {text.role}:
          <Select
            value={model.role ?? 'primary'}
            onChange={({ target }) => onRoleChange(target.value as ModelConfig['role'])}
            className="h-7 w-28 text-xs"
          >
            <option value="primary">{text.primary}</option>
            <option value="secondary">{text.secondary}</option>
          </Select>
        </label>
        <div className="ml-auto flex flex-wrap justify-end">
          {isDefault || model.kind === 'embedding' ? (
            <span className="w-8" /> // keeps the columns of the cards in line
          ) : (
            <DefaultButton label={text.setAsDefault} onClick={onSetDefault} />
          )}
          <IconButton label={text.duplicate} onClick={onDuplicate}>
            <Copy />
          </IconButton>
          <IconButton label={text.edit} onClick={onEdit}>
            <Pencil />
          </IconButton>
          <IconButton label={text.delete} className="text-destructive" onClick={onDelete}>
            <Trash2 />
          </IconButton>
        </div>
      </div>
    </div>
  );
}

/** It goes once it is pressed. */
const DefaultButton = (props: { label: string; onClick: () => void }) => (
  <span ref={usePassingFocus()} className="contents">
    <IconButton {...props}>
      <Zap />
    </IconButton>
  </span>
);

/** In thousands, as people name the size of a context; nothing when it is not known. */
const contextSize = (tokens?: number): string | undefined =>
  tokens ? `${(tokens / 1000).toFixed(tokens % 1000 === 0 ? 0 : 1)}K` : undefined;
