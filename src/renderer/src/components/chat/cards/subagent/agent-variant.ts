/*
 * Maps the type of a sub-agent to an icon, a colour and a label. Types come from call arguments
 * and results, so unknown ones must work, too, and both lookups have a fallback.
 */
import { type LucideIcon, PenLine, Search, Sparkles } from 'lucide-react';

import type { Language } from '../../../../../../shared/types/settings';

interface AgentVariant {
  icon: LucideIcon;
  /** Sets the colour that `text-tone` and `tone-frame` take. */
  tone: string;
}

export const DEFAULT_AGENT_TYPE = 'general-purpose';
const DEFAULT_VARIANT = { icon: Sparkles, tone: '[--tone:var(--color-success)]' };

/**
 * A map rather than an object, so that a type such as `constructor` finds no inherited property.
 */
export const AGENT_VARIANT: ReadonlyMap<string, AgentVariant> = new Map([
  ['research', { icon: Search, tone: '[--tone:var(--color-indigo)]' }],
  ['write', { icon: PenLine, tone: '[--tone:var(--color-warning)]' }],
  [DEFAULT_AGENT_TYPE, DEFAULT_VARIANT],
]);

export const AGENT_TYPE_LABELS: ReadonlyMap<string, Record<Language, string>> = new Map([
  ['research', { en: 'Research Agent', zh: '调研 Agent' }],
  ['write', { en: 'Write Agent', zh: '写作 Agent' }],
  [DEFAULT_AGENT_TYPE, { en: 'Agent', zh: 'Agent' }],
]);

export const getAgentVariant = (agentType: string): AgentVariant =>
  AGENT_VARIANT.get(agentType) ?? DEFAULT_VARIANT;

/**
 * An unlisted type such as `plan` becomes `plan Agent` in either language.
 */
export const getAgentTypeLabel = (agentType: string, language: Language): string =>
  AGENT_TYPE_LABELS.get(agentType)?.[language] ?? `${agentType} Agent`;
