/*
 * Gives the known callout types their icon and colour role. Keys are in lower case, as the callout
 * parser returns its types. A type that is not listed yields undefined, so whoever looks one up
 * needs a fallback.
 */
import {
  Bug,
  CircleAlert,
  CircleCheck,
  CircleQuestionMark,
  FileCode,
  FileText,
  Flame,
  Info,
  Lightbulb,
  ListTodo,
  type LucideIcon,
  Quote,
  StickyNote,
  TriangleAlert,
  Zap,
} from 'lucide-react';

interface CalloutType {
  icon: LucideIcon;
  /** Colour role in the theme. */
  role: 'note' | 'info' | 'tip' | 'warning' | 'danger' | 'gray';
}

/**
 * Being a Map, it finds no inherited names such as "constructor". Several types share a role, and
 * "faq" and "question" look the same.
 */
export const CALLOUT_TYPES: ReadonlyMap<string, CalloutType> = new Map<string, CalloutType>([
  ['note', { icon: StickyNote, role: 'note' }],
  ['info', { icon: Info, role: 'info' }],
  ['tip', { icon: Lightbulb, role: 'tip' }],
  ['warning', { icon: TriangleAlert, role: 'warning' }],
  ['important', { icon: CircleAlert, role: 'danger' }],
  ['caution', { icon: Flame, role: 'danger' }],
  ['faq', { icon: CircleQuestionMark, role: 'note' }],
  ['example', { icon: FileCode, role: 'gray' }],
  ['quote', { icon: Quote, role: 'gray' }],
  ['abstract', { icon: FileText, role: 'info' }],
  ['success', { icon: CircleCheck, role: 'tip' }],
  ['question', { icon: CircleQuestionMark, role: 'note' }],
  ['danger', { icon: Zap, role: 'danger' }],
  ['bug', { icon: Bug, role: 'danger' }],
  ['todo', { icon: ListTodo, role: 'gray' }],
]);
