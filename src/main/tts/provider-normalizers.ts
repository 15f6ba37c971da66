/*
 * Turns unknown JSON into typed provider settings by building new objects from the known fields,
 * so unknown ones disappear. A wrong required part makes the whole provider null, while a wrong
 * optional one is just left out. The small normalizers return null for "invalid", and allOrNone
 * passes that up from a list to its owner.
 */
import type { TTSAuthVar, TTSProviderConfig, TTSProviderRuntime, TTSVoice } from '../../shared/types/speech';
import { isRecord, optionalText, withoutAbsent } from '../../shared/values';

// Validates provider files, which people and agents write. An incomplete one is rejected entirely, because half a
// template would send a wrong request.

export function normalizeTTSProviderConfig(value: unknown): TTSProviderConfig | null {
  if (!isRecord(value)) return null;
  const { id, name, active, defaultVoice, outputPath } = value;
  const request = normalizeRequest(value.request);
  const response = normalizeResponse(value.response);
  // An empty list is valid, but a missing one is not, and a single bad voice rejects them all.
  const voices = Array.isArray(value.voices) ? allOrNone(value.voices.map(normalizeVoice)) : null;
  const auth_vars = normalizeAuthVars(value.auth_vars);
  if (typeof id !== 'string' || typeof name !== 'string') return null;
  if (!request || !response || !voices || !auth_vars) return null;
  // Optional fields of the wrong type count as absent: an active of 1 is dropped, not read as
  // true.
  return withoutAbsent({
    id,
    name,
    active: typeof active === 'boolean' ? active : undefined,
    defaultVoice: optionalText(defaultVoice),
    outputPath: optionalText(outputPath),
    request,
    response,
    voices,
    auth_vars,
    test: normalizeTest(value.test),
  });
}

/**
 * Bad auth values do not reject the provider; they become an empty record, as keys may also come
 * from the settings.
 */
export function normalizeTTSProviderRuntime(value: unknown): TTSProviderRuntime | null {
  const config = normalizeTTSProviderConfig(value);
  return config && { ...config, auth_values: normalizeTTSAuthValues(isRecord(value) && value.auth_values) };
}

/**
 * One value that is not text discards the whole record: { api_key: 123 } gives {}.
 */
export const normalizeTTSAuthValues = (value: unknown): Record<string, string> => textRecord(value) ?? {};

/** Validates the content of the file that names the active provider. */
export function normalizeTTSActiveProvider(value: unknown): { provider: string } | null {
  return isRecord(value) && typeof value.provider === 'string' ? { provider: value.provider } : null;
}

/**
 * All four parts are required. The body must be an object, so an array is rejected, and so are
 * headers with a number as a value.
 */
function normalizeRequest(value: unknown): TTSProviderConfig['request'] | null {
  if (!isRecord(value)) return null;
  const { url, method, body } = value;
  const headers = textRecord(value.headers);
  if (typeof url !== 'string' || typeof method !== 'string' || !headers || !isRecord(body)) return null;
  return { url, method, headers, body };
}

/**
 * An unknown type such as "wav" has no parser and gives null. Without an audio_path, base64_json
 * falls back to "data".
 */
function normalizeResponse(value: unknown): TTSProviderConfig['response'] | null {
  if (!isRecord(value)) return null;
  const types = ['base64_json', 'binary_stream', 'sse_json'] as const;
  const type = types.find((known) => known === value.type);
  return type ? withoutAbsent({ type, audio_path: optionalText(value.audio_path) }) : null;
}

/**
 * An unknown gender is dropped and the voice kept, whereas a missing id or name makes the voice
 * invalid.
 */
export function normalizeVoice(value: unknown): TTSVoice | null {
  if (!isRecord(value) || typeof value.id !== 'string' || typeof value.name !== 'string') return null;
  const genders = ['male', 'female', 'neutral'] as const;
  const gender = genders.find((known) => known === value.gender);
  return withoutAbsent({ id: value.id, name: value.name, gender });
}

/**
 * Pairs names and results by index. This works because Object.keys and Object.values share one
 * order and allOrNone returns the list without removing items.
 */
export function normalizeAuthVars(value: unknown): Record<string, TTSAuthVar> | null {
  if (!isRecord(value)) return null;
  const names = Object.keys(value);
  const vars = allOrNone(Object.values(value).map(normalizeAuthVar));
  return vars && Object.fromEntries(vars.map((one, index) => [names[index], one]));
}

export function normalizeAuthVar(value: unknown): TTSAuthVar | null {
  if (!isRecord(value) || typeof value.label !== 'string') return null;
  const required = typeof value.required === 'boolean' ? value.required : undefined;
  return withoutAbsent({ label: value.label, required, default: optionalText(value.default) });
}

/**
 * A test with only a text or only a voice is dropped as a whole.
 */
const normalizeTest = (value: unknown): TTSProviderConfig['test'] =>
  isRecord(value) && typeof value.text === 'string' && typeof value.voice === 'string'
    ? { text: value.text, voice: value.voice }
    : undefined;

/**
 * Returns the same object, not a copy. An empty one passes.
 */
const textRecord = (value: unknown): Record<string, string> | null =>
  isRecord(value) && Object.values(value).every((item) => typeof item === 'string')
    ? (value as Record<string, string>)
    : null;

const allOrNone = <Item>(items: (Item | null)[]): Item[] | null =>
  items.every((item) => item !== null) ? items : null;
