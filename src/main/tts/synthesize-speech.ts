/*
 * Turns text into an audio file by calling the HTTP interface that a provider's configuration
 * describes. Both entry points load a provider and hand it to one shared routine, which fills the
 * request template, sends it, takes the audio out of the answer and writes it to a folder. What
 * goes wrong in those steps comes back as a result with a message, from which the stored secrets
 * are removed first.
 */
import { failureMessage, hideSecrets, sendRequest } from '../../platform/http';
import { FAILURES, errorOf, textOf } from '../../shared/failures';
import type { TTSProviderRuntime, TTSSynthesisResult } from '../../shared/types/speech';
import { getVaultPath } from '../vault/current-vault';
import { makeAudioFolder, writeAudioFile } from './audio-files';
import { parseResponse } from './parse-response';
import { DEFAULT_TEST_TEXT } from './presets';
import { readActiveProvider, readProviderRuntime } from './provider-config';
import { resolveTemplate } from './resolve-template';

export interface TTSSynthesisRequest {
  text: string;
  voiceType?: string;
  speedRatio?: number;
  volumeRatio?: number;
}

const TIMEOUT_MS = 120_000;

/** Converts text to speech with the active provider. Errors are returned, not thrown. */
export async function synthesizeSpeech(
  request: TTSSynthesisRequest,
  signal?: AbortSignal,
): Promise<TTSSynthesisResult> {
  const id = await readActiveProvider();
  if (id === null) return { success: false, error: 'NOT_CONFIGURED' };
  const provider = await readProviderRuntime(id);
  return provider
    ? synthesizeWith(provider, request, signal)
    : { success: false, error: `NOT_CONFIGURED: Provider "${id}" config file not found.` };
}

/** Tests a provider, whether it is active or not, with its test text. */
export async function testTTSProvider(providerId: string): Promise<TTSSynthesisResult> {
  const provider = await readProviderRuntime(providerId);
  return provider
    ? synthesizeWith(provider, { text: provider.test?.text || DEFAULT_TEST_TEXT })
    : { success: false, error: `Provider "${providerId}" is not configured` };
}

async function synthesizeWith(
  provider: TTSProviderRuntime,
  { text, voiceType, speedRatio = 1, volumeRatio = 1 }: TTSSynthesisRequest,
  signal?: AbortSignal,
): Promise<TTSSynthesisResult> {
  const { defaultVoice, test, voices, auth_vars, auth_values } = provider;
  // Uses "||" so that an empty string falls through like a missing value: with voiceType "" and no
  // default voice, the test voice is next, then the first one listed.
  const voice = voiceType || defaultVoice || test?.voice || voices[0]?.id || 'default';
  // The stored values are spread last, so one that is named "voice" or "speed" replaces the value
  // from the request.
  const variables = { text, voice, speed: speedRatio, volume: volumeRatio, ...auth_values };
  // Stands before the try block because the catch block needs the list too.
  const secrets = secretsIn(auth_values);
  try {
    // Asks whether the name is present, not what it holds: a required field stored as an empty
    // string passes.
    const missing = Object.entries(auth_vars).find(
      ([name, { required }]) => required && !(name in auth_values),
    );
    if (missing) throw errorOf(FAILURES.speechFieldMissing, { label: missing[1].label });
    const folder = makeAudioFolder(provider.outputPath, getVaultPath()); // another vault may be opened meanwhile
    const answer = await send(resolveTemplate(provider.request, variables), signal);
    const audio = parseResponse(answer, provider.response, secrets);
    const file = await writeAudioFile(audio, folder);
    // Looks in the template, not in the filled request. With speedRatio 1.5 and no "{{speed}}" in
    // it, the result carries ignoresSpeed; with 1 there is nothing to report.
    const ignoresSpeed = speedRatio !== 1 && !JSON.stringify(provider.request).includes('{{speed}}');
    return {
      success: true,
      ...file,
      textLength: text.length,
      voiceType: voice,
      ...(ignoresSpeed && { ignoresSpeed }),
    };
  } catch (error) {
    const message = hideSecrets(failureMessage(error), secrets);
    return { success: false, error: textOf(FAILURES.speechFailed, { reason: message }) };
  }
}

function send({ url, method, headers, body }: TTSProviderRuntime['request'], signal?: AbortSignal) {
  // Fetch refuses a body for GET and HEAD. The configured method may be in lower case, hence the
  // "i".
  const takesBody = !/^(get|head)$/i.test(method);
  return sendRequest(url, {
    method: method.toUpperCase(),
    headers,
    body: takesBody ? JSON.stringify(body) : undefined,
    timeoutMs: TIMEOUT_MS,
    signal,
  });
}

/** The values to redact in errors. URLs and models are stored beside the keys, but errors are useless without them. */
const secretsIn = (authValues: Record<string, string>): string[] =>
  Object.entries(authValues).flatMap(([name, value]) =>
    /url|host|endpoint|region|model|voice|format/i.test(name) ? [] : [value],
  );
