import type { SkillSource, SkillStage } from '../../../../shared/types/skills';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { SOURCES, STAGES } from './skill-labels';

export function SourceBadge({ source }: { source: SkillSource }) {
  const language = useLanguage();
  const { label, tone } = SOURCES.find(({ id }) => id === source) ?? {};
  return <Badge tone={tone}>{label?.[language]}</Badge>;
}

/** A stage that is none of the four is shown as it is stored. */
export function StageBadge({ stage }: { stage: SkillStage }) {
  const language = useLanguage();
  const { label, tone } = STAGES.find(({ id }) => id === stage) ?? {};
  return <Badge tone={tone}>{label?.[language] ?? stage}</Badge>;
}
