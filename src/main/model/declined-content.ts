import { messageOf } from '../../shared/values';

/** Phrases with which the content filters of providers decline a request or break off an answer. */
export const DECLINES = [
  'content_filter',
  'content filter',
  'contentfilter',
  'content management policy',
  'data_inspection_failed',
  'inappropriate content',
  'finish_reason: sensitive',
  'new_sensitive',
  'sensitivecontent',
  'content exists risk',
  'considered high risk',
  'prohibited_content',
  'input was flagged',
  'prompt was flagged',
  'violates usage guidelines',
  'requires moderation',
  '敏感内容',
  '内容违规',
  '违规内容',
];

/** Tells whether a provider has declined what was said, and not the form of the request. */
export function isDeclined(error: unknown): boolean {
  const text = messageOf(error).toLowerCase();
  return DECLINES.some((words) => text.includes(words));
}
