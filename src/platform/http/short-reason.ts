import { shorten, startOf } from '../../shared/cut-text';
import { isRecord, optionalText, parseRecord, tryTo } from '../../shared/values';

const MAX_LENGTH = 200;

/**
 * What a server says about a failed request, as one short line: the message in a JSON error, the title of an error
 * page, or the beginning of any other text. Redact secrets first, because a cut can leave half of one.
 */
export function shortReason(body: string): string {
  const said = isMarkup(body)
    ? titleOf(startOf(body, 10_000))
    : (messageIn(tryTo((): unknown => JSON.parse(body))) ?? body);
  return shorten(startOf(said, 10_000).replace(/\s+/g, ' ').trim(), MAX_LENGTH);
}

const isMarkup = (text: string): boolean => /^\s*</.test(text);

const titleOf = (page: string): string => /<title[^>]*>([^<]*)/i.exec(page)?.[1] ?? '';

/**
 * What an answer in JSON says about a failure, wherever it stands. Some services refuse a request with the status 200, and
 * tell the reason only here.
 */
export function messageIn(record: unknown): string | undefined {
  if (Array.isArray(record)) return messageIn(record[0]); // some services wrap the error in a list
  if (!isRecord(record)) return optionalText(record);
  const { metadata } = record; // a router passes on what the provider behind it has answered
  if (isRecord(metadata) && typeof metadata.raw === 'string' && metadata.raw) {
    return messageIn(parseRecord(metadata.raw)) ?? metadata.raw;
  }
  const { error, header, message, msg, errMsg, detail, base_resp: base, promptFeedback: feedback } = record;
  const described = optionalText(record.error_description); // `error` is then only a code
  const refusals = [
    isRecord(base) && base.status_code !== 0 && base.status_msg,
    isRecord(feedback) && (feedback.blockReasonMessage ?? feedback.blockReason),
  ];
  const said = [message, msg, errMsg, detail, ...refusals].map(optionalText).find(Boolean);
  return described ?? messageIn(error) ?? said ?? messageIn(detail) ?? messageIn(header); // a refused field is a record of its own
}
