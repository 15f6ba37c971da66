import { findAIError } from './ai-errors';
import { describeFailure } from './describe-failure';
import type { ErrorPart } from './types/messages';
import type { Language } from './types/settings';

/** The first line of an error and what to do next, in this language. Words of the endpoint itself are quoted. */
export function sayAIError(
  { text, raw, hint }: Pick<ErrorPart, 'text' | 'raw' | 'hint'>,
  language: Language,
): { reason: string; hint: string } {
  const known = findAIError(text);
  const reason = describeFailure(raw || text, language);
  const [, said] = /^\d{3} [^:]*: ?([^]*)$/.exec(reason) ?? [];
  const quoted = language === 'zh' && known && said !== undefined && `${known.message.zh}（${said}）`;
  return { reason: quoted || reason, hint: known?.hint[language] ?? hint ?? '' };
}
