/*
 * Turns a failed request's error part into a reason and an advice, and keeps the advice from
 * repeating the reason. The known error is looked up by `text`, while the reason is described from
 * `raw` where there is one.
 */
import { findAIError, NO_PROXY } from './ai-errors';
import { describeFailure, findSentence, isOffline } from './describe-failure';
import type { ErrorPart } from './types/messages';
import type { Language } from './types/settings';

/**
 * What happened, in this language, and what to do next unless that is said already. Words of the endpoint itself are quoted, and
 * explained.
 */
export function sayAIError(
  { text, raw, hint }: Pick<ErrorPart, 'text' | 'raw' | 'hint'>,
  language: Language,
): { reason: string; advice: string } {
  const error = raw || text;
  const known = findAIError(text);
  const sentence = findSentence(error);
  const reason = describeFailure(error, language);
  if (sentence?.endsWith('.')) return { reason, advice: isOffline(error) ? NO_PROXY[language] : '' };
  // Takes what follows the status: `429 Too Many Requests: slow down` gives `slow down`.
  const [, said] = /^\d{3}\b[^:]*: ?([^]*)$/.exec(reason) ?? [];
  const quoted = language === 'zh' && known && said !== undefined && `${known.message.zh}（${said}）`;
  const explained = quoted || reason;
  const message = known?.message[language] ?? text;
  // If the reason already contains the known message, as the Chinese quotation does, only the hint
  // is left for the advice.
  const isSaid = sentence !== undefined || explained.includes(message);
  const advice = [isSaid ? '' : message, known?.hint[language] ?? hint ?? ''];
  return { reason: explained, advice: joinSentences(advice, language) };
}

/**
 * Empty parts are dropped and each sentence ends in one full stop: `Wait` and `Retry.` become
 * `Wait. Retry.`
 */
const joinSentences = (sentences: string[], language: Language): string =>
  sentences
    .filter(Boolean)
    .map((sentence) => sentence.replace(/[.。]?$/, language === 'zh' ? '。' : '.'))
    .join(language === 'zh' ? '' : ' ');
