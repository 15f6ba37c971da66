import { AI_ERRORS, type AIErrorText, findAIError } from '../../shared/ai-errors';
import { type Failure, FAILURES, isFailure } from '../../shared/failures';
import type { ClassifiedAIError } from '../../shared/types/messages';
import { inWindowLanguage, type Sentence } from '../settings/window-language';
import { OVERFLOWS } from './context-overflow';
import { DECLINES } from './declined-content';

interface Kind extends AIErrorText {
  /** Stored records expect its words in Chinese, whatever the language of the window. */
  isRecordedInChinese?: true;
  keywords?: string[];
  pattern?: RegExp;
  /** Errors of our own. */
  failures?: Failure[];
}

const ABORT_KEYWORDS = ['abort', 'cancelled', 'canceled'];

/** The first kind with a keyword or a pattern in the error's text decides. */
const KINDS: Kind[] = [
  // Before the codes of the file system: a firewall refuses a connection with EACCES or EPERM as well.
  { ...AI_ERRORS.network, failures: [FAILURES.requestFailed], isRecordedInChinese: true },
  { ...AI_ERRORS.emptyAnswer, failures: [FAILURES.emptyAnswer] },
  { ...AI_ERRORS.silentAfterTools, failures: [FAILURES.silentAfterTools] },
  { ...AI_ERRORS.callLoop, failures: [FAILURES.callLoop] },
  { ...AI_ERRORS.messageTooLong, failures: [FAILURES.messageTooLong] },
  { ...AI_ERRORS.toolsTooLong, failures: [FAILURES.toolsTooLong] },
  { ...AI_ERRORS.diskFull, keywords: ['enospc', 'edquot', 'no space left'] },
  { ...AI_ERRORS.vaultReadOnly, keywords: ['erofs', 'eacces', 'eperm', 'read-only file system'] },
  { ...AI_ERRORS.noModel, failures: [FAILURES.noModel] },
  { ...AI_ERRORS.noModelAtAddress, failures: [FAILURES.noModelAtAddress, FAILURES.pageForModel] },
  { ...AI_ERRORS.noToolSupport, keywords: ['support tool', 'support function call', 'tool choice requires'] },
  { ...AI_ERRORS.noSuchModel, keywords: ['404 not found', 'model_not_found', 'model not exist'] },
  { ...AI_ERRORS.noCredit, keywords: ['payment required', 'insufficient balance', 'insufficient credit'] },
  // With a time to wait, these are the words of a limit per minute.
  {
    ...AI_ERRORS.noCredit,
    category: 'rate_limit',
    pattern:
      /^(?![^]*(?:retry|again) (?:in|after) )[^]*(?:insufficient_quota|plan and billing|current quota|余额不足|欠费)/i,
  },
  { ...AI_ERRORS.declined, keywords: DECLINES },
  {
    ...AI_ERRORS.auth,
    // With 403 a provider also refuses a country or a model.
    pattern: /\b403\b[^]*\b(?:key|credentials?|authentication|(?:api|access) token)\b/i,
    keywords: [
      '401',
      'unauthorized',
      'api key',
      'apikey',
      'api_key',
      'invalid key',
      'incorrect api',
      'login fail',
    ],
    isRecordedInChinese: true,
  },
  {
    ...AI_ERRORS.rateLimit,
    keywords: ['429', 'rate limit', 'rate_limit', 'quota', 'too many requests', 'capacity'],
    isRecordedInChinese: true,
  },
  {
    ...AI_ERRORS.contextOverflow,
    failures: [FAILURES.tooLongForModel],
    keywords: [...OVERFLOWS, 'token limit', 'max_tokens'],
    isRecordedInChinese: true,
  },
  {
    ...AI_ERRORS.network,
    keywords: [
      'fetch failed',
      'econnrefused',
      'etimedout',
      'enotfound',
      'network',
      'dns',
      'socket hang up',
      'connection refused',
      'connection reset',
      'econnreset',
      'proto',
    ],
    isRecordedInChinese: true,
  },
  {
    ...AI_ERRORS.config,
    keywords: [
      'vault path not set',
      'session not found',
      'not configured',
      'not initialized',
      'entry not found',
    ],
    isRecordedInChinese: true,
  },
  { ...AI_ERRORS.refused, pattern: /^\D*(?:400|403|413|422)\b/ },
];

/** Classifies an error and adds a message for the person; null when the text is only about an aborted request. */
export function classifyAIError(error: unknown): ClassifiedAIError | null {
  const raw = getErrorMessage(error);
  if (matches(raw, ABORT_KEYWORDS)) return null;
  const kind = KINDS.find(
    ({ keywords = [], pattern, failures = [] }) =>
      matches(raw, keywords) || pattern?.test(raw) || isFailure(raw, ...failures),
  );
  if (!kind) return unknownError(raw);
  const say = kind.isRecordedInChinese ? ({ zh }: Sentence) => zh : inWindowLanguage;
  return { category: kind.category, message: say(kind.message), hint: say(kind.hint), raw };
}

function unknownError(raw: string): ClassifiedAIError {
  const { category, message, hint } = AI_ERRORS.unknown;
  return { category, message: message.zh, hint: hint.zh, raw };
}

/** For a run that was not aborted: a word like "cancelled" then belongs to a real error. */
export const classifyFailure = (error: unknown): ClassifiedAIError =>
  classifyAIError(error) ?? unknownError(getErrorMessage(error));

/** For a place that shows one sentence: that of a refusal of the service, else what the error says itself. */
export function summariseFailure(error: unknown): string {
  const { message, raw } = classifyFailure(error);
  const vague: (AIErrorText | undefined)[] = [AI_ERRORS.unknown, AI_ERRORS.refused];
  return vague.includes(findAIError(message)) ? raw : message;
}

function getErrorMessage(error: unknown): string {
  if (error instanceof Error) return error.message;
  if (typeof error === 'string') return error;
  try {
    return JSON.stringify(error) ?? String(error);
  } catch {
    return String(error);
  }
}

function matches(text: string, keywords: readonly string[]): boolean {
  const lower = text.toLowerCase();
  const numbers: string[] = lower.match(/\d+/g) ?? []; // "429" is a status, and no part of "8429 tokens"
  return keywords.some((keyword) => (/^\d+$/.test(keyword) ? numbers : lower).includes(keyword));
}
