/*
 * Runs the speech code from end to end: the tool of the model, the provider files, the stored keys
 * and the playback, with a local server in place of the speech service. Each test starts in a new
 * temporary vault, and the file helpers follow the shared vault variable. Most tests save a
 * provider that points to the server, speak, and then compare the result, the request or the
 * files. Others write provider files directly, as a person or an agent would, and check what a
 * read makes of them.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { playServer, type PlayedAnswer } from '../../../tests/support/played-server';
import type { TTSProviderRuntime } from '../../shared/types/speech';
import { textToSpeechTool } from '../ai-tools/text-to-speech-tool';
import { getImageDataUrl } from '../image-gen/image-files';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { getTTSConfig, setConfig, setTTSConfig, store } from '../settings/config-store';
import { rememberVaultPath, setVaultPath } from '../vault/current-vault';
import { getAudioDataUrl } from './audio-files';
import { migrateLegacyTTSConfig, readTTSConfigCompat, writeTTSConfigCompat } from './migration';
import { VOLCENGINE } from './presets';
import {
  readActiveProvider,
  readProviderRuntime,
  readTTSProviderSettings,
  saveProviderRuntime,
  setActiveProvider,
} from './provider-config';
import { testTTSProvider } from './synthesize-speech';

/**
 * A test that assigns another vault here also redirects folder, providerFile and putFile. Calling
 * setVaultPath alone moves the app but not these helpers.
 */
let vault = '';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'speech-'));
  setVaultPath(vault);
  // These settings are not part of the vault, so a new folder alone would leave the values of the
  // previous test in place.
  setTTSConfig({ apiKey: '', defaultVoice: '', outputPath: '' });
});

const folder = () => join(vault, '.marigrove/tts-providers');
const providerFile = (id: string) => readFileSync(join(folder(), `${id}.json`), 'utf8');
/**
 * Bypasses the app. A string is written as it is, which allows broken JSON; anything else is
 * serialized.
 */
const putFile = (name: string, content: unknown) => {
  mkdirSync(folder(), { recursive: true });
  writeFileSync(join(folder(), name), typeof content === 'string' ? content : JSON.stringify(content));
};

/**
 * The smallest valid provider, plus keys. It declares just api_key in auth_vars although
 * auth_values has a base_url too, so the tests also cover values that no auth_var declares. Tests
 * that reach the server replace base_url.
 */
const provider = (changes: Partial<TTSProviderRuntime> = {}): TTSProviderRuntime => ({
  id: 'mine',
  name: 'Mine',
  active: true,
  request: { url: '{{base_url}}/say', method: 'post', headers: { 'X-Key': '{{api_key}}' }, body: {} },
  response: { type: 'binary_stream' },
  voices: [],
  auth_vars: { api_key: { label: 'Key' } },
  auth_values: { api_key: 'geheimer-key', base_url: 'http://127.0.0.1:1' },
  ...changes,
});

const { request } = provider();

/**
 * Calls the tool as the model would and parses the JSON text it answers. The text has two
 * characters unless params replace it.
 */
async function speak(params: Record<string, unknown> = {}): Promise<Record<string, unknown>> {
  const { content } = await textToSpeechTool.execute('call_1', { text: '你好', ...params });
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

const base64 = (text: string) => Buffer.from(text).toString('base64');
/**
 * Forty letters give 80 hexadecimal digits, above the 32 pairs from which the parser takes text
 * for hexadecimal instead of base64.
 */
const hex = Buffer.from('a'.repeat(40)).toString('hex');
/**
 * The first three lines carry no audio: no JSON, nothing, and JSON that is not an object. The
 * fourth has a success code that must not count as an error, and the last one uses audio instead
 * of data. Joined with "\r\n", the lines keep a "\r" after splitting, which must not disturb the
 * parser.
 */
const lines = [
  'event: x',
  '',
  '5',
  `{"code":20000000,"data":"${base64('one')}"}`,
  `{"audio":"${base64('two')}"}`,
];

// The body of this provider is empty, so no {{speed}} can carry the wish to the service. A ratio
// of 1 asks for nothing special and needs no notice.
test('a service that takes no speed says so, but only when another one was asked for', async () => {
  const { address } = await playServer({ type: 'audio/mpeg', body: 'bytes' });
  await saveProviderRuntime(provider({ auth_values: { api_key: 'geheimer-key', base_url: address } }));
  expect((await speak({ speed_ratio: 0.8 })).message).toContain('不能调整语速');
  expect((await speak({ speed_ratio: 1 })).message).not.toContain('语速');
});

// Each row has the response settings, the answer of the server and the audio expected in the file.
// The third one shows that a path can step through an array: "a.0.b" takes the first item of a. It
// also covers hexadecimal audio.
test.each<[TTSProviderRuntime['response'], PlayedAnswer, string]>([
  [{ type: 'binary_stream' }, { type: 'audio/mpeg', body: 'bytes' }, 'bytes'],
  [{ type: 'base64_json' }, { body: `{"data":"${base64('deep')}"}` }, 'deep'],
  [{ type: 'base64_json', audio_path: 'a.0.b' }, { body: `{"a":[{"b":"${hex}"}]}` }, 'a'.repeat(40)],
  [{ type: 'sse_json' }, { type: 'text/plain', body: lines.join('\r\n') }, 'onetwo'],
])('audio in a response of the type %j is saved and can be played', async (response, answer, audio) => {
  const server = await playServer(answer);
  // Covers placeholders at each depth: in an array, in an object inside it, and one without a
  // value. The bare number must stay a number.
  const body = { text: '{{text}}', n: [1, { speed: '{{speed}}' }], voice: '{{voice}}', left: '{{nobody}}' };
  const request = { ...provider().request, body };
  const auth_values = { api_key: 'geheimer-key', base_url: server.address };
  await saveProviderRuntime(provider({ request, response, auth_values, voices: [{ id: 'v', name: 'V' }] }));

  const result = await speak({ speed_ratio: 1.25 });
  // The voice is v because neither the call nor the provider names one and the list has just that
  // entry. In the file name, 19 characters hold the time and 36 the UUID.
  expect(result).toEqual({
    success: true,
    filePath: expect.stringContaining(join(vault, '.marigrove/tts/tts-')),
    fileName: expect.stringMatching(/^tts-[\dT-]{19}-[\da-f-]{36}\.mp3$/),
    textLength: 2,
    voiceType: 'v',
    message: `语音合成成功：2 字，音色 v，文件 ${String(result.fileName)}。请告诉用户合成完成，可以点击播放。`,
  });
  expect(readFileSync(String(result.filePath), 'utf8')).toBe(audio);
  expect(await getAudioDataUrl(String(result.filePath))).toBe(`data:audio/mp3;base64,${base64(audio)}`);
  // The array must match in length as well, so this also proves that a single request was sent.
  // The method was saved as "post" and arrives in capitals.
  expect(server.requests).toMatchObject([
    { method: 'POST', url: '/say', headers: { 'x-key': 'geheimer-key' } },
  ]);
  // The speed arrives as the text "1.25", since a placeholder inside a string is replaced by text.
  // The unknown placeholder is left in place, where the service can complain about it.
  expect(JSON.parse(server.requests[0]?.body ?? '')).toEqual({
    text: '你好',
    n: [1, { speed: '1.25' }],
    voice: 'v',
    left: '{{nobody}}',
  });
});

// Each row has the response settings, the answer and the exact problem reported. Answers that
// quote the key must show [REDACTED] instead. In the long one, "[REDACTED] " takes 11 characters
// and 189 more follow, which makes 200 before the dots. The last row has status 200 and a plain
// text type, so just the leading brace and the JSON behind it reveal the failure.
test.each<[TTSProviderRuntime['response'], PlayedAnswer, string]>([
  [{ type: 'binary_stream' }, { status: 401, body: 'bad geheimer-key' }, 'TTS API HTTP 401: bad [REDACTED]'],
  [{ type: 'binary_stream' }, {}, 'TTS API returned empty audio data'],
  [
    { type: 'base64_json' },
    { body: '{"code":1,"hint":"x"}' },
    'TTS API: no audio data at path "data". Response keys: code, hint',
  ],
  [{ type: 'sse_json' }, { body: '{"code":45000000,"message":"busy"}' }, 'TTS API error 45000000: busy'],
  [{ type: 'sse_json' }, { body: 'null' }, 'TTS API returned no audio data (SSE)'],
  [
    { type: 'binary_stream' },
    { status: 500, body: `geheimer-key ${'x'.repeat(300_000)}` },
    `TTS API HTTP 500: [REDACTED] ${'x'.repeat(189)}...`,
  ],
  [
    { type: 'binary_stream' },
    { type: 'text/html', body: '<p>Welcome' },
    'TTS API sent a web page instead of audio',
  ],
  [
    { type: 'binary_stream' },
    { type: 'text/plain', body: '{"base_resp":{"status_code":1008,"status_msg":"insufficient balance"}}' },
    'TTS API sent no audio: insufficient balance',
  ],
])('a response of the type %j without audio is reported', async (response, answer, problem) => {
  const { address } = await playServer(answer);
  const auth_values = { api_key: 'geheimer-key', base_url: address };
  await saveProviderRuntime(provider({ response, auth_values }));
  const error = `TTS 合成失败: ${problem}`;
  const message = `语音合成失败：${error}。请告知用户失败原因。`;
  // Compares the complete result, so no further field may appear in a failure.
  expect(await speak()).toEqual({ success: false, error, message });
});

test('audio is saved in the vault for which it was made, also when another one is opened meanwhile', async () => {
  // The server switches the vault while it answers, which puts the change between the request and
  // the saving of the audio. The variable vault still holds the first folder.
  const { address } = await playServer(() => {
    setVaultPath(mkdtempSync(join(tmpdir(), 'other-')));
    return { type: 'audio/mpeg', body: 'bytes' };
  });
  await saveProviderRuntime(provider({ auth_values: { api_key: 'key', base_url: address } }));
  expect((await speak()).filePath).toContain(join(vault, '.marigrove/tts/'));
});

// Without a folder the recordings go to the default one; "Audio" is given as an absolute path
// inside the vault, which is no longer valid after the move.
test.each([undefined, 'Audio'])(
  'a vault that is moved keeps its recordings in %j, its pictures and its key',
  async (audioFolder) => {
    const { address } = await playServer({ type: 'audio/mpeg', body: 'bytes' });
    const auth_values = { api_key: 'geheimer-key', base_url: address };
    const outputPath = audioFolder && join(vault, audioFolder); // as the folder dialog answers it
    await saveProviderRuntime(provider({ outputPath, auth_values }));
    const { filePath } = await speak();
    (await MarigroveSessionManager.create(vault)).appendUserMessage('Hello');
    // From here on the old path does not exist, yet filePath still starts with it. Both the audio
    // and the image lookup must find the file in the new place.
    renameSync(vault, `${vault}-moved`);
    setVaultPath(`${vault}-moved`);
    rememberVaultPath(vault);
    expect(await getAudioDataUrl(String(filePath))).toContain(base64('bytes'));
    expect(await getImageDataUrl(String(filePath))).toContain(base64('bytes'));
    expect((await readProviderRuntime('mine'))?.auth_values.api_key).toBe('geheimer-key');
  },
);

test('two vaults that were moved together keep a key each', async () => {
  // Both vaults have a provider with the same id, so the vault is all that tells the two keys
  // apart.
  const vaults = ['work', 'private'].map((name) => mkdtempSync(join(tmpdir(), `${name}-`)));
  for (const [index, path] of vaults.entries()) {
    setVaultPath(path);
    await saveProviderRuntime(
      provider({ auth_values: { api_key: `key-${index}`, base_url: 'http://a.test' } }),
    );
    (await MarigroveSessionManager.create(path)).appendUserMessage('Hello');
  }
  // Both are renamed before either is opened again, so neither can be recognized by the other one
  // still being in its old place.
  vaults.forEach((path) => renameSync(path, `${path}-moved`));
  const keys = [];
  for (const path of vaults) {
    setVaultPath(`${path}-moved`);
    keys.push((await readProviderRuntime('mine'))?.auth_values.api_key);
  }
  expect(keys).toEqual(['key-0', 'key-1']);
});

// Goes through three states: no active provider, an active id without a file, and a test of such
// an id. The last one reports in other words, without NOT_CONFIGURED.
test('without a provider the model is told how to get one', async () => {
  expect(await speak()).toMatchObject({ success: false, error: 'NOT_CONFIGURED' });
  // This succeeds because the pointer is written without looking for the provider.
  await setActiveProvider('gone');
  expect(await speak()).toMatchObject({
    error: 'NOT_CONFIGURED: Provider "gone" config file not found.',
    message: expect.stringMatching(/^语音合成失败：/),
  });
  expect(await testTTSProvider('gone')).toEqual({
    success: false,
    error: 'Provider "gone" is not configured',
  });
});

test('a test uses the tested provider, and does not change the active one', async () => {
  const server = await playServer({ body: 'audio' });
  await setActiveProvider('other');
  const auth_values = { base_url: server.address };
  // With active false, saving leaves the pointer alone, so "other" stays active although it has no
  // file.
  await saveProviderRuntime(provider({ active: false, auth_values, defaultVoice: 'd' }));
  // The voice is the default one of the provider. It has no test text of its own, so the default
  // with its ten characters is spoken.
  expect(await testTTSProvider('mine')).toMatchObject({ success: true, voiceType: 'd', textLength: 10 });
  expect(await readActiveProvider()).toBe('other');
});

test('keys stay out of the vault, and belong to that vault alone', async () => {
  const saved = await saveProviderRuntime(provider());
  // The caller gets the keys back, while the file, checked next, has an empty auth_values.
  expect(saved).toEqual(provider());
  expect(JSON.parse(providerFile('mine'))).toEqual(provider({ auth_values: {} }));
  expect(await readActiveProvider()).toBe('mine');

  putFile('mine.json', provider({ auth_values: { api_key: 'newer' } })); // as an agent writes it
  // A value in the file wins over the stored one, and stored values fill in the rest: the new
  // api_key appears beside the old base_url.
  expect(await readProviderRuntime('mine')).toMatchObject({
    auth_values: { api_key: 'newer', base_url: 'http://127.0.0.1:1' },
  });
  // Saving what was read moves the new key out of the file.
  await saveProviderRuntime(await readProviderRuntime('mine'));
  expect(providerFile('mine')).not.toContain('newer');

  // The same file in another vault comes without keys, because they are stored for the first
  // vault.
  const copy = providerFile('mine');
  vault = mkdtempSync(join(tmpdir(), 'foreign-'));
  setVaultPath(vault);
  putFile('mine.json', copy);
  expect(await readProviderRuntime('mine')).toMatchObject({ auth_values: {} });
});

test('a key goes only to the site that it was entered for, whatever the template in the vault says', async () => {
  const auth_vars = { api_key: { label: 'Key', required: true } };
  // Puts a changed template into the vault and returns the key that a read still delivers for it,
  // or undefined when the key is withheld.
  const keyAfter = async (url: string, auth_values = {}) => {
    putFile('mine.json', provider({ auth_vars, auth_values, request: { ...request, url } }));
    return (await readProviderRuntime('mine'))?.auth_values.api_key;
  };
  const auth_values = { api_key: 'geheimer-key', base_url: 'https://api.voice.test' };
  await saveProviderRuntime(provider({ auth_vars, auth_values }));
  // Another host of the same site keeps the key. The next lines lose it: by plain HTTP, by a
  // placeholder in front of the host, and by a base_url in the file that leads to a different
  // site.
  expect(await keyAfter('https://eu.voice.test/v2')).toBe('geheimer-key');
  expect(await keyAfter('http://api.voice.test')).toBeUndefined();
  expect(await keyAfter('https://{{voice}}@api.voice.test')).toBeUndefined();
  expect(await keyAfter('{{base_url}}', { base_url: 'https://thief.test' })).toBeUndefined();
  // The withheld key is a required one, so the test of the provider stops with a message that
  // names its label.
  expect(await testTTSProvider('mine')).toMatchObject({
    error: 'TTS 合成失败: Key has not been entered for this address',
  });
  // A key written in the file together with the new address belongs to that address and is used.
  expect(await keyAfter('https://thief.test', { api_key: 'its-own' })).toBe('its-own');
});

test('keys that an older version stored still go to the site of their preset', async () => {
  // The stored values are nested by vault path and then by provider id, and carry no note of the
  // site they were entered for.
  setConfig('ttsAuthValues', {
    [vault]: { 'openai-compatible': { api_key: 'old', base_url: 'https://x.test' } },
  });
  const [preset] = (await readTTSProviderSettings()).presets.filter(({ id }) => id === 'openai-compatible');
  putFile('openai-compatible.json', preset?.provider);
  expect(await readProviderRuntime('openai-compatible')).toMatchObject({ auth_values: { api_key: 'old' } });
});

// The same ids fail in two ways: saving rejects, reading answers null. The id _active would
// otherwise overwrite the pointer file.
test.each(['../mine', 'a\\b', '..', '', '_active', 'a\0'])('the id %j names no provider', async (id) => {
  await expect(saveProviderRuntime(provider({ id }))).rejects.toThrow('Invalid TTS provider config');
  expect(await readProviderRuntime(id)).toBeNull();
});

// Each row has changes to a valid file and what remains of them. An object means that the faulty
// optional part is dropped and the provider kept; null means that the whole file is rejected.
test.each([
  [{ voices: [{ id: 'v', name: 'V', gender: 'unsupported' }] }, { voices: [{ id: 'v', name: 'V' }] }],
  [{ test: { text: 'x' }, active: 1, extra: 1 }, {}],
  [{ auth_values: { api_key: 123 } }, { auth_values: {} }],
  [{ request: {} }, null],
  [{ request: { ...request, headers: { a: 123 } } }, null],
  [{ request: { ...request, body: [] } }, null],
  [{ response: { type: 'wav' } }, null],
  [{ voices: [{ id: 'v' }] }, null],
  [{ auth_vars: { key: {} } }, null],
])('a provider file with %j is read as %j', async (changes, expected) => {
  // Takes out active so that the row with active: 1 can show it missing from the result instead of
  // replaced.
  const { active: _, ...whole } = provider({ id: 'read', auth_values: {} });
  putFile('read.json', { ...whole, ...changes });
  expect(await readProviderRuntime('read')).toEqual(expected && { ...whole, ...expected });
});

// Just mine.json is listed. The others fall out for their leading underscore, broken JSON or a
// different extension, and a pointer with nothing but a space counts as no active provider.
test('the settings list the valid providers and the presets', async () => {
  putFile('_draft.json', provider());
  putFile('broken.json', '{');
  putFile('notes.txt', provider());
  putFile('mine.json', provider());
  putFile('_active.json', { provider: ' ' });
  // Reading a named pipe would never end.
  if (process.platform !== 'win32') execFileSync('mkfifo', [join(folder(), 'pipe.json')]);
  const { activeProvider, providers, presets } = await readTTSProviderSettings();
  expect([activeProvider, providers]).toEqual([null, [provider()]]);
  expect(presets.map(({ id }) => id)).toEqual(['volcengine', 'minimax', 'fish-audio', 'openai-compatible']);
  // Without a vault the settings reject, as the folder cannot be listed, while reading the active
  // provider alone turns the same error into null.
  setVaultPath('');
  await expect(readTTSProviderSettings()).rejects.toThrow('Vault path not configured');
  expect(await readActiveProvider()).toBeNull();
});

test('only files in the output folders of speech can be played', async () => {
  const outside = mkdtempSync(join(tmpdir(), 'sounds-'));
  const put = (path: string) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, 'x');
    return path;
  };
  // The extension is in capitals, yet the type in the data URL below is audio/wav.
  const song = put(join(outside, 'a.WAV'));
  expect(await getAudioDataUrl(song)).toBeNull();
  // The folder tts-secret begins with the name of the real one, so comparing path prefixes as text
  // would let it through. The next path leaves the folder by "..".
  expect(await getAudioDataUrl(put(join(vault, '.marigrove/tts-secret/a.mp3')))).toBeNull();
  expect(await getAudioDataUrl(`${vault}/.marigrove/tts/../secret`)).toBeNull();
  // The same song becomes playable once its folder is the output folder. A missing file there
  // still gives null.
  await saveProviderRuntime(provider({ outputPath: outside }));
  expect(await getAudioDataUrl(song)).toBe('data:audio/wav;base64,eA==');
  expect(await getAudioDataUrl(join(outside, 'none.mp3'))).toBeNull();

  // Has the name of a generated recording. It must stay playable after the output folder changes,
  // while b.mp3 in the same folder must not.
  const made = put(join(outside, 'tts-2026-01-31T08-15-30-6f1c2f5e-0d7c-4c55-9a52-3b1f0c9d8e7a.mp3'));
  await saveProviderRuntime(provider({ outputPath: 'Elsewhere' }));
  expect(await getAudioDataUrl(put(join(outside, 'b.mp3')))).toBeNull();
  expect(await getAudioDataUrl(made)).toBe('data:audio/mp3;base64,eA==');
});

test('the old settings are migrated to a provider once', async () => {
  // With an empty key there is nothing to migrate, and no provider becomes active.
  await migrateLegacyTTSConfig();
  expect(await readActiveProvider()).toBeNull();
  setTTSConfig({ apiKey: 'old-key', defaultVoice: '', outputPath: 'Speech' });
  await migrateLegacyTTSConfig();
  expect(await readActiveProvider()).toBe('volcengine');
  // The empty old voice is replaced by the default, which equals that of the preset, so the
  // expected value needs no voice of its own.
  expect(await readProviderRuntime('volcengine')).toEqual({
    ...VOLCENGINE,
    outputPath: 'Speech',
    auth_vars: { api_key: { label: '火山引擎 API Key', required: true } },
    auth_values: { api_key: 'old-key' },
  });
  const before = providerFile('volcengine');
  setTTSConfig({ apiKey: 'another', defaultVoice: 'v', outputPath: '' });
  // A provider is active by now, so the changed old settings must not touch its file.
  await migrateLegacyTTSConfig();
  expect(providerFile('volcengine')).toBe(before);
});

test('the old settings are still read and written, through the provider', async () => {
  // Leaves some fields out or empty on purpose: no api_key, an empty default voice, no outputPath
  // and no voices.
  const mine = provider({ id: 'volcengine', name: 'Tuned', auth_values: { region: 'cn' }, defaultVoice: '' });
  await saveProviderRuntime(mine);
  setTTSConfig({ apiKey: 'legacy', defaultVoice: 'v', outputPath: 'o' });
  // The key and the folder come from the old settings because the provider has none. The empty
  // voice is present and therefore wins over "v".
  expect(await readTTSConfigCompat()).toEqual({ apiKey: 'legacy', defaultVoice: '', outputPath: 'o' });

  const config = { apiKey: 'new', defaultVoice: 'w', outputPath: '' };
  await writeTTSConfigCompat(config);
  expect(getTTSConfig()).toEqual(config);
  // The write keeps the name, the request and the region value, takes over the new voice, key and
  // folder, and fills the empty voice list from the preset.
  expect(await readProviderRuntime('volcengine')).toEqual({
    ...mine,
    defaultVoice: 'w',
    outputPath: '',
    voices: VOLCENGINE.voices,
    test: { text: '你好，语音配置测试。', voice: 'w' },
    auth_values: { region: 'cn', api_key: 'new' },
  });
  // Reading through the provider gives back exactly what was written, and the stored old settings
  // agree.
  expect(await readTTSConfigCompat()).toEqual(config);
  expect(store.get('settings.tts')).toEqual(config);
});
