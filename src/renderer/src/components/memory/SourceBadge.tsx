/*
 * Shows the source of a memory as a coloured badge, using the same grouping as the sidebar so that
 * both agree.
 */
import { Bot, Inbox, PencilLine, Sparkles } from 'lucide-react';

import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { sourceGroupOf } from './vector-memory-utils';

/**
 * Needs an entry for each source group except 'other', which has no icon or label here.
 */
const GROUPS = {
  dream: { Icon: Sparkles, label: { en: 'Dream', zh: 'Dream' }, tone: 'purple' },
  agent: { Icon: Bot, label: { en: 'Agent', zh: 'Agent' }, tone: 'info' },
  import: { Icon: Inbox, label: { en: 'Import', zh: '导入' }, tone: 'cyan' },
  user: { Icon: PencilLine, label: { en: 'User', zh: '手动' }, tone: 'success' },
} as const;

/** Who made a memory. */
export function SourceBadge({ source }: { source: string }) {
  const language = useLanguage();
  const group = sourceGroupOf(source);
  // Returning early leaves only keys that GROUPS has. 'dream-light' gets the Dream badge, while an
  // unknown source such as 'manual' is shown as it is stored.
  if (group === 'other') return <Badge>{source}</Badge>;
  const { Icon, label, tone } = GROUPS[group];
  return (
    <Badge tone={tone}>
      <Icon aria-hidden />
      {label[language]}
    </Badge>
  );
}
