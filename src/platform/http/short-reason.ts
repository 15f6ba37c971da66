import { shorten, startOf } from '../../shared/cut-text';
import { isRecord, optionalText, parseRecord } from '../../shared/values';

const MAX_LENGTH = 200;

/**
 * What a server says about a failed request, as one short line: the message in a JSON error, the title of an error
 * page, or the beginning of any other text. Redact secrets first, because a cut can leave half of one.
 */
export function shortReason(body: string): string {
  const said = isMarkup(body) ? titleOf(startOf(body, 10_000)) : (messageIn(parseRecord(body)) ?? body);
  return shorten(startOf(said, 10_000).replace(/\s+/g, ' ').trim(), MAX_LENGTH);
}

const isMarkup = (text: string): boolean => /^\s*</.test(text);

const titleOf = (page: string): string => /<title[^>]*>([^<]*)/i.exec(page)?.[1] ?? '';

function messageIn(record: unknown): string | undefined {
  if (!isRecord(record)) return optionalText(record);
  const { error, message, msg, detail } = record;
  return messageIn(error) ?? optionalText(message) ?? optionalText(msg) ?? optionalText(detail);
}
