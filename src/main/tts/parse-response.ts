import { type HttpAnswer, hideSecrets, messageIn, shortReason } from '../../platform/http';
import { FAILURES, errorOf } from '../../shared/failures';
import type { TTSProviderConfig } from '../../shared/types/speech';
import { isRecord, parseRecord, textOr } from '../../shared/values';

/** Some services report their success with a code as well. */
const SUCCESS_CODES = [0, 20_000_000];

/** Extracts the audio from a provider's response. Throws when there is none; the error quotes none of the secrets. */
export function parseResponse(
  answer: HttpAnswer,
  { type, audio_path }: TTSProviderConfig['response'],
  secrets: string[],
): Buffer {
  const reason = () => shortReason(hideSecrets(answer.text(), secrets));
  if (!answer.ok) throw errorOf(FAILURES.speechRefused, { status: answer.status, reason: reason() });
  if (/^text\/html/i.test(answer.contentType)) throw errorOf(FAILURES.speechIsWebPage);
  // Some services report a failure with the status 200, and not always as JSON by its type.
  if (
    type === 'binary_stream' &&
    /^\s*\{/.test(answer.bytes.toString('latin1', 0, 100)) &&
    parseRecord(answer.text())
  ) {
    throw errorOf(FAILURES.noSpeech, { reason: reason() });
  }
  switch (type) {
    case 'base64_json':
      return parseBase64Json(answer.text(), audio_path ?? 'data');
    case 'binary_stream':
      if (answer.bytes.length === 0) throw errorOf(FAILURES.emptySpeech);
      return answer.bytes;
    case 'sse_json':
      return parseSseJson(answer.text());
  }
}

function parseBase64Json(text: string, path: string): Buffer {
  const answer: unknown = JSON.parse(text);
  const audio = extractByPath(answer, path);
  if (typeof audio === 'string' && audio) return decode(audio);
  const reason = messageIn(answer);
  if (reason) throw new Error(`TTS API: ${shortReason(reason)}`);
  const keys = isRecord(answer) ? Object.keys(answer).join(', ') : '';
  throw new Error(`TTS API: no audio data at path "${path}". Response keys: ${keys}`);
}

const extractByPath = (value: unknown, path: string): unknown =>
  path.split('.').reduce((inner: unknown, key) => {
    if (typeof inner !== 'object' || inner === null || !Object.hasOwn(inner, key)) return undefined;
    return (inner as Record<string, unknown>)[key];
  }, value);

/** Parses a stream of server-sent events: one JSON object per line, each with a chunk of the audio. */
function parseSseJson(text: string): Buffer {
  const pieces: Buffer[] = [];
  for (const line of text.split('\n')) {
    const record = parseRecord(line);
    if (!record) continue; // a line without data, part of the protocol
    const { code, message, data, audio } = record;
    if (code !== undefined && code !== null && !SUCCESS_CODES.includes(Number(code))) {
      const shownCode = typeof code === 'string' ? code : JSON.stringify(code);
      throw new Error(`TTS API error ${shownCode}: ${textOr(message, '') || 'Unknown error'}`);
    }
    for (const piece of [data, audio]) if (typeof piece === 'string' && piece) pieces.push(decode(piece));
  }
  if (pieces.length === 0) throw new Error('TTS API returned no audio data (SSE)');
  return Buffer.concat(pieces);
}

/** Some services send hexadecimal text instead of base64, which always has other letters too at the length of audio. */
const decode = (audio: string): Buffer =>
  Buffer.from(audio, /^(?:[\da-f]{2}){32,}$/i.test(audio) ? 'hex' : 'base64');
