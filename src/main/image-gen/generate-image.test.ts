/*
 * Drives the image tool from end to end: settings are stored, a played server takes the place of
 * the provider, and then the request it saw, the tool's JSON answer and the files in the vault are
 * compared. The vault path and the settings are shared by the whole module. Each test therefore
 * starts with a fresh vault and no LLM providers, and stores its own image settings before it
 * generates. The tables at the end check how the output folder and the file name are derived.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { beforeEach, expect, test } from 'vitest';

import { playServer, type PlayedAnswer, type SeenRequest } from '../../../tests/support/played-server';
import type { ImageProviderConfig, ImageProviderType } from '../../shared/types/settings';
import { generateImageTool } from '../ai-tools/generate-image-tool';
import { saveProviders, setImageGenConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { safeOutputSubdir, safePromptSlug } from './image-files';

let vault = '';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'images-'));
  setVaultPath(vault);
  // The image settings are not reset here, so a test has to call configure before it generates, or
  // it works with those of the test before.
  saveProviders([]);
});

/**
 * The changes are spread last and win over the defaults. The key recurs in the expected headers
 * and in the test that an echoed key is hidden.
 */
const provider = (changes: Partial<ImageProviderConfig>): ImageProviderConfig => ({
  id: 'p',
  name: 'P',
  providerId: '',
  providerType: 'openai-compatible',
  baseURL: '',
  apiKey: 'geheimer-key',
  defaultModel: 'm',
  active: true,
  ...changes,
});
const configure = (providers: ImageProviderConfig[], defaultProviderId = '', outputSubdir = '') =>
  setImageGenConfig({ providers, defaultProviderId, outputSubdir });

/**
 * The tool answers with JSON inside its first text part, which is parsed here so that tests can
 * compare plain objects. The params come after the prompt and may replace it.
 */
async function generate(params: Record<string, unknown>): Promise<Record<string, unknown>> {
  const { content } = await generateImageTool.execute('call_1', { prompt: 'a bee', ...params });
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

/**
 * These bytes are no real picture. The saved file has to hold exactly them, so a step that decoded
 * or converted the image would show up.
 */
const PIXELS = Buffer.from('the pixels');
const base64 = PIXELS.toString('base64');
/**
 * The first test also compares answers with this very object: only rows that use it expect a
 * revisedPrompt.
 */
const openAI = { body: JSON.stringify({ data: [{ b64_json: base64, revised_prompt: 'A Bee' }] }) };

/** Responds with a URL of the same server, under which it serves the image. */
const linked = ({ url, headers }: SeenRequest): PlayedAnswer =>
  url === '/image'
    ? { type: '', body: PIXELS }
    : { body: JSON.stringify({ images: [{ url: `http://${headers.host}/image` }] }) };

/**
 * The sketch is marked as a thought and comes before the real image, so taking the first picture
 * of the answer would save the wrong bytes. The two parts also differ in spelling, inlineData and
 * inline_data, and both have to be understood.
 */
const sketch = { inlineData: { mimeType: 'image/png', data: 'c2tldGNo' }, thought: true };
const image = { inline_data: { mime_type: 'image/jpeg', data: base64 } };
const gemini = { candidates: [{ content: { parts: [sketch, { text: 'Here' }, image] } }] };

// Columns: type, path behind the server's address, model, options, answer, expected request. The
// path '/api/' gets a v1, while '/api/v1' and '/api/v3' keep their version. A width of '512.7'
// arrives as a string and becomes 512, and the missing height becomes 1024. Seedream gets '4K' for
// a width of 3072, and Google gets '16:9' and '2K' for 1920 by 1080. The slash in 'gemini/3' is
// encoded, as it would otherwise split the path.
test.each<[ImageProviderType, string, string, object, PlayedAnswer | typeof linked, object]>([
  [
    'openai-compatible',
    '/api/',
    'dall-e-3',
    { quality: 'high', width: '512.7' },
    openAI,
    {
      url: '/api/v1/images/generations',
      headers: { authorization: 'Bearer geheimer-key', 'content-type': 'application/json' },
      body: {
        model: 'dall-e-3',
        prompt: 'a bee',
        size: '512x1024',
        n: 1,
        quality: 'high',
        response_format: 'b64_json',
      },
    },
  ],
  [
    'openai-image2',
    '/api/v1',
    'gpt-image-2',
    {},
    openAI,
    {
      url: '/api/v1/images/generations',
      body: { model: 'gpt-image-2', prompt: 'a bee', size: '1024x1024', n: 1 },
    },
  ],
  [
    'volcengine-seedream',
    '/api/v3',
    'seedream-4.5',
    { width: 3072 },
    linked,
    {
      url: '/api/v3/images/generations',
      headers: { authorization: 'Bearer geheimer-key' },
      body: {
        model: 'seedream-4.5',
        prompt: 'a bee',
        size: '4K',
        response_format: 'url',
        stream: false,
        watermark: false,
        sequential_image_generation: 'disabled',
      },
    },
  ],
  [
    'google-nano-banana-pro',
    '/v1beta',
    'gemini/3',
    { width: 1920, height: 1080 },
    { body: JSON.stringify(gemini) },
    {
      url: '/v1beta/models/gemini%2F3:generateContent',
      headers: { 'x-goog-api-key': 'geheimer-key' },
      body: {
        contents: [{ parts: [{ text: 'a bee' }] }],
        generationConfig: {
          responseModalities: ['TEXT', 'IMAGE'],
          imageConfig: { aspectRatio: '16:9', imageSize: '2K' },
        },
      },
    },
  ],
])(
  'a provider of the type %s makes an image',
  async (providerType, path, model, options, answer, expected) => {
    // The server has to run first, because its address becomes part of the provider's baseURL.
    const server = await playServer(answer);
    configure([provider({ providerType, baseURL: server.address + path })]);
    // The model of the call has to win over the provider's default 'm'.
    const result = await generate({ ...options, model });
    // Only the Google row expects a JPEG, the type that its second picture names. The type decides
    // the ending of the file as well.
    const isJpeg = providerType === 'google-nano-banana-pro';
    expect(result).toEqual({
      success: true,
      filePath: expect.stringContaining('/.marigrove/images/'),
      fileName: expect.stringMatching(isJpeg ? /-a-bee\.jpg$/ : /-a-bee\.png$/),
      mimeType: isJpeg ? 'image/jpeg' : 'image/png',
      providerName: 'P',
      model,
      prompt: 'a bee',
      markdown: `![](${String(result.fileName)})`,
      ...(answer === openAI && { revisedPrompt: 'A Bee' }),
    });
    expect(readFileSync(String(result.filePath))).toEqual(PIXELS);
    const [request] = server.requests;
    expect({ ...request, body: JSON.parse(request?.body ?? '') }).toMatchObject({
      method: 'POST',
      ...expected,
    });
    // The comparison above lets extra fields pass. This one is exact, so a response_format sent
    // along for gpt-image-2 would fail here.
    expect(JSON.parse(request?.body ?? '')).toEqual((expected as { body: object }).body);
  },
);

test('the default provider makes the image, with the key of the LLM provider to which it links', async () => {
  const server = await playServer(openAI);
  const llm = { id: 'llm', name: 'LLM', baseURL: server.address, apiKey: 'borrowed', createdAt: 0 };
  saveProviders([{ ...llm, enabled: true }]);
  // Both come before the default provider: one is inactive, the other is active but points away
  // from the played server. Success shows that the default id 'r' was followed, not the order.
  const others = [provider({ active: false }), provider({ id: 'q', baseURL: 'http://127.0.0.1:1' })];
  configure([...others, provider({ id: 'r', providerId: 'llm', apiKey: '' })], 'r', '/pictures');
  // Both calls run at once with the same prompt and thus the same slug. Two files have to result,
  // so neither may overwrite the other.
  const results = await Promise.all([generate({}), generate({})]);
  expect(results).toMatchObject([{ success: true }, { success: true }]);
  expect(readdirSync(join(vault, '.marigrove/pictures'))).toHaveLength(2);
  expect(dirname(String(results[0]?.filePath))).toBe(join(vault, '.marigrove/pictures'));
  expect(server.requests[0]?.headers.authorization).toBe('Bearer borrowed');

  // With its source disabled, a linked provider no longer counts as configured, although this one
  // has a key of its own.
  saveProviders([{ ...llm, enabled: false }]);
  configure([provider({ providerId: 'llm' })]);
  expect(await generate({})).toMatchObject({ success: false, error: 'NOT_CONFIGURED' });
});

// A body that is not JSON is reported with its status, and a key echoed by the provider is blacked
// out. A success status is not enough: an error inside base_resp or inside an entry of data still
// fails the call with the provider's own words. A linked picture can fail later, by a 404 or by a
// web page in its place.
test.each<[PlayedAnswer | ((request: SeenRequest) => PlayedAnswer), string]>([
  [{ status: 502, body: '<html>' }, 'Image provider returned non-JSON response (502)'],
  [
    { status: 401, body: '{"error":{"message":"Wrong key geheimer-key"}}' },
    'Image provider request failed (401): Wrong key [REDACTED]',
  ],
  [{ status: 400, body: '["no"]' }, 'Image provider request failed (400): no'],
  [{ body: '{"data":[{}]}' }, 'Image provider response did not include b64_json or url.'],
  [
    { body: '{"data":null,"base_resp":{"status_code":1008,"status_msg":"insufficient balance"}}' },
    'The provider made no image: insufficient balance',
  ],
  [
    {
      body: '{"data":[{"error":{"code":"OutputImageSensitive","message":"It may be sensitive."}}],"usage":{}}',
    },
    'The provider made no image: It may be sensitive.',
  ],
  [
    (request) => (request.url === '/image' ? { status: 404 } : linked(request)),
    'Generated image download failed (404).',
  ],
  [
    (request) => (request.url === '/image' ? { type: 'text/html', body: 'Sign in' } : linked(request)),
    'Generated image download failed: the link brought text/html.',
  ],
])('a failed generation returns the reason and leaves no file', async (answer, message) => {
  const { address } = await playServer(answer);
  configure([provider({ baseURL: address })]);
  expect(await generate({})).toEqual({ success: false, error: 'GENERATION_FAILED', message });
  // Not even the folder for the images may exist, so nothing is created in the vault before a
  // picture has arrived.
  expect(readdirSync(vault)).toEqual([]);
});

// The reason can stand in three places: in promptFeedback, in the finishReason of a candidate, or
// in its text. STOP explains nothing, so there the text is what the user gets to read.
test.each([
  [{ promptFeedback: { blockReason: 'PROHIBITED_CONTENT' } }, 'PROHIBITED_CONTENT'],
  [{ candidates: [{ finishReason: 'IMAGE_SAFETY', content: {} }] }, 'IMAGE_SAFETY'],
  [
    { candidates: [{ finishReason: 'STOP', content: { parts: [{ text: 'I cannot draw her.' }] } }] },
    'I cannot draw her.',
  ],
])(
  'an image by Google that is declined says so, with the address of the chats as well',
  async (body, reason) => {
    const server = await playServer({ body: JSON.stringify(body) });
    // The address for chats ends in /openai/, which has to be dropped: '/v1beta/openai/' leads to
    // '/v1beta/models/m:generateContent'.
    const baseURL = `${server.address}/v1beta/openai/`;
    configure([provider({ providerType: 'google-nano-banana-pro', baseURL })]);
    expect(await generate({})).toMatchObject({ message: `The provider made no image: ${reason}` });
    expect(server.requests[0]?.url).toBe('/v1beta/models/m:generateContent');
  },
);

test('a picture that is stopped does not appear afterwards', async () => {
  const { address } = await playServer(async () => {
    await sleep(200);
    return openAI;
  });
  configure([provider({ baseURL: address })]);
  const stop = new AbortController();
  const drawing = generateImageTool.execute('call_1', { prompt: 'a bee' }, stop.signal);
  // The stop comes after 50 ms, while the server holds its answer back for 200 ms, so the request
  // is still open.
  setTimeout(() => stop.abort(), 50);
  // Whether a stopped call rejects or returns is left open here; only the vault counts.
  await drawing.catch(() => {});
  // These 300 ms outlast the server's delay. Without them the check could run before a late file
  // was written.
  await sleep(300);
  expect(readdirSync(vault)).toEqual([]);
});

test('without provider or vault no request is sent', async () => {
  configure([]);
  expect(await generate({})).toEqual({
    success: false,
    error: 'NOT_CONFIGURED',
    message: '图片生成功能未配置。请引导用户到设置页的“图片”标签页选择供应商并配置 API Key。',
  });
  setVaultPath('');
  // A provider is there now, so the vault is the only reason left to refuse.
  configure([provider({})]);
  expect(await generate({})).toMatchObject({ error: 'VAULT_NOT_CONFIGURED' });
});

// Blanks and leading slashes are cut off, so '  //covers ' gives 'covers'. A path with '..' or a
// Windows drive is not repaired but replaced by 'images'.
test.each([
  ['  //covers ', 'covers'],
  ['a/../../b', 'images'],
  ['C:\\pictures', 'images'],
  ['', 'images'],
])('the output folder %j means %j', (stored, folder) => expect(safeOutputSubdir(stored)).toBe(folder));

// Letters of any script stay, in lower case, and a blank becomes a hyphen. A long prompt is cut at
// 48 characters, and one without letters falls back to 'image'.
test.each([
  ['?!…', 'image'],
  ['一只 Bee!', '一只-bee'],
  ['x'.repeat(60), 'x'.repeat(48)],
])('the prompt %j is called %j in a file name', (prompt, slug) => expect(safePromptSlug(prompt)).toBe(slug));
