import { type LucideIcon, PenLine, Search, Sparkles } from 'lucide-react';

interface AgentVariant {
  icon: LucideIcon;
  /** Sets the colour that `text-tone` and `tone-frame` take. */
  tone: string;
}

export const DEFAULT_AGENT_TYPE = 'general-purpose';
const DEFAULT_VARIANT = { icon: Sparkles, tone: '[--tone:var(--color-success)]' };

export const AGENT_VARIANT: ReadonlyMap<string, AgentVariant> = new Map([
  ['research', { icon: Search, tone: '[--tone:var(--color-indigo)]' }],
  ['write', { icon: PenLine, tone: '[--tone:var(--color-warning)]' }],
  [DEFAULT_AGENT_TYPE, DEFAULT_VARIANT],
]);

export const AGENT_TYPE_LABELS: ReadonlyMap<string, string> = new Map([
  ['research', 'Research Agent'],
  ['write', 'Write Agent'],
  [DEFAULT_AGENT_TYPE, 'Agent'],
]);

export const getAgentVariant = (agentType: string): AgentVariant =>
  AGENT_VARIANT.get(agentType) ?? DEFAULT_VARIANT;

export const getAgentTypeLabel = (agentType: string): string =>
  AGENT_TYPE_LABELS.get(agentType) ?? `${agentType} Agent`;
