import { Power, PowerOff } from 'lucide-react';

import type { McpToolInfo } from '../../../../../shared/types/mcp';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

interface ToolItemProps {
  tool: McpToolInfo;
  onToggle: (fullName: string, enabled: boolean) => void;
}

const TEXT = {
  en: {
    enable: 'Enable',
    disable: 'Disable',
    unusable: 'Not offered to the model: the server describes its parameters in a wrong way.',
  },
  zh: {
    enable: '启用',
    disable: '禁用',
    unusable: '未提供给模型：服务器对此工具参数的描述有误。',
  },
};

export function ToolItem({ tool, onToggle }: ToolItemProps) {
  const { name, originalName, description, enabled, isUnusable } = tool;
  const text = useText(TEXT);
  return (
    <li className="flex items-center gap-2.5 rounded-md py-1 pr-2.5 pl-1 hover:bg-accent">
      <IconButton
        label={`${enabled ? text.disable : text.enable} ${originalName}`}
        className={enabled ? 'text-primary' : 'text-faint'}
        onClick={() => onToggle(name, !enabled)}
      >
        {enabled ? <Power /> : <PowerOff />}
      </IconButton>
      <div className={classNames('min-w-0 flex-1', !enabled && 'text-muted-foreground')}>
        <p className="truncate font-mono text-xs">{originalName}</p>
        {isUnusable && <p className="text-xs text-destructive">{text.unusable}</p>}
        {description && (
          <p className="truncate text-xs text-muted-foreground" data-tip={description}>
            {description}
          </p>
        )}
      </div>
    </li>
  );
}
