/*
 * Draws one tool of an MCP server with its power button and the reasons why a model may not get
 * it. The switch holds no state: a click reports the opposite of `enabled`, and the icon turns
 * when the parent passes the tool in again.
 */
import { Power, PowerOff } from 'lucide-react';

import type { LeftOutTool, McpToolInfo } from '../../../../../shared/types/mcp';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

interface ToolItemProps {
  tool: McpToolInfo;
  /**
   * Takes the tool's `name`; the row itself shows `originalName`.
   */
  onToggle: (fullName: string, enabled: boolean) => void;
}

const en = {
  enable: 'Enable',
  disable: 'Disable',
  unusable: 'Not offered to the model: the server describes its parameters in a wrong way.',
  // One text per model, as the reasons can differ: one model may have reached its number of tools,
  // while the provider of another rejects the parameters. Only the first can be helped by
  // switching off other tools.
  leftOut: ({ model, isOneTooMany }: LeftOutTool) =>
    isOneTooMany
      ? `Not given to ${model}, which takes no more tools.`
      : `Not given to ${model}, whose provider refuses the description of its parameters.`,
};

const zh: typeof en = {
  enable: '启用',
  disable: '禁用',
  unusable: '未提供给模型：服务器对此工具参数的描述有误。',
  leftOut: ({ model, isOneTooMany }) =>
    isOneTooMany
      ? `未提供给 ${model}：该模型无法接收更多工具。`
      : `未提供给 ${model}：其服务商不接受此工具的参数描述。`,
};

const TEXT = { en, zh };

export function ToolItem({ tool, onToggle }: ToolItemProps) {
  // `leftOut` may be absent, and the empty list lets the markup map over it without a check.
  const { name, originalName, description, enabled, isUnusable, leftOut = [] } = tool;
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
        {leftOut.map((one) => (
          <p key={one.model} className="text-xs text-destructive">
            {text.leftOut(one)}
          </p>
        ))}
        {description && (
          <p className="truncate text-xs text-muted-foreground" data-tip={description}>
            {description}
          </p>
        )}
      </div>
    </li>
  );
}
