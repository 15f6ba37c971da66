import { Bot, Inbox, PencilLine, Sparkles } from 'lucide-react';

import { Badge } from '../ui/Badge';
import { sourceGroupOf } from './vector-memory-utils';

const GROUPS = {
  dream: { Icon: Sparkles, label: 'Dream', tone: 'purple' },
  agent: { Icon: Bot, label: 'Agent', tone: 'info' },
  import: { Icon: Inbox, label: 'Import', tone: 'cyan' },
  user: { Icon: PencilLine, label: 'User', tone: 'success' },
} as const;

/** Who made a memory; the same in both languages. */
export function SourceBadge({ source }: { source: string }) {
  const group = sourceGroupOf(source);
  if (group === 'other') return <Badge>{source}</Badge>;
  const { Icon, label, tone } = GROUPS[group];
  return (
    <Badge tone={tone}>
      <Icon aria-hidden />
      {label}
    </Badge>
  );
}
