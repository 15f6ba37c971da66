/*
 * Asks one image service for an image and returns its bytes. The provider's type selects a
 * function in SERVICES, which builds the endpoint, headers and body and also supplies the
 * readImage that understands the answer. requestImage posts the body, readAnswer parses the JSON,
 * readImage picks out the image, and readBytes decodes it or downloads it. A failure at any of
 * these steps is thrown, and no step is repeated.
 */
import { type HttpClient, type HttpRequest, messageIn, shortReason } from '../../platform/http';
import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf } from '../../shared/failures';
import type { ImageGenOptions } from '../../shared/types/images';
import type { ImageProviderConfig } from '../../shared/types/settings';
import { isRecord, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import { baseUrlOf, imagesEndpointOf, providerType } from './image-providers';
import { aspectRatio, imageSizeLabel, pixelSize } from './image-size';

const logger = log.scope('image-gen');
/**
 * Given to the generation request and to the download separately, so an answer with a URL may take
 * up to 240 seconds in all.
 */
const TIMEOUT_MS = 120_000;
const DEFAULT_MIME = 'image/png';

export interface GeneratedImage {
  bytes: Buffer;
  mimeType: string;
  revisedPrompt?: string;
}

/** An image in the response of a service: inline as base64, or as a URL. */
type AnsweredImage = Omit<GeneratedImage, 'bytes'> & ({ base64: string } | { url: string });

/**
 * Request and reader are kept together because the form of the answer depends on the service that
 * was asked.
 */
interface Service {
  title: string;
  endpoint: string;
  headers: Record<string, string>;
  body: object;
  readImage: (answer: unknown) => AnsweredImage;
}

/** Requests an image from a provider. An image URL is downloaded at once, because such URLs expire within hours. */
export async function requestImage(
  provider: ImageProviderConfig,
  model: string,
  options: ImageGenOptions,
  fetch: HttpClient,
): Promise<GeneratedImage> {
  const { title, endpoint, headers, body, readImage } = SERVICES[providerType(provider)](
    provider,
    model,
    options,
  );
  logger.debug(`${title}: ${model} ${startOf(options.prompt, 50)}`);
  const request: HttpRequest = {
    method: 'POST',
    headers: { ...headers, 'content-type': 'application/json' },
    body: JSON.stringify(body),
    timeoutMs: TIMEOUT_MS,
  };
  const image = await readBytes(readImage(await readAnswer(fetch(endpoint, request))), fetch);
  // Buffer.from does not throw on malformed base64 but skips what it cannot read, so a useless
  // text can end here as zero bytes, just like an empty download.
  if (image.bytes.length === 0) throw errorOf(FAILURES.emptyImage);
  return image;
}

async function readAnswer(request: ReturnType<HttpClient>): Promise<unknown> {
  const response = await request;
  const text = response.text();
  let answer: unknown;
  // Parsed before the status is looked at, because a refusal usually carries its reason as JSON. A
  // 502 with an HTML page therefore ends as strangeImageAnswer, and a 401 with a JSON body as
  // imageRefused.
  try {
    answer = JSON.parse(text);
  } catch {
    throw errorOf(FAILURES.strangeImageAnswer, { status: response.status });
  }
  if (response.ok) return answer;
  throw errorOf(FAILURES.imageRefused, { status: response.status, reason: shortReason(text) });
}

async function readBytes(image: AnsweredImage, fetch: HttpClient): Promise<GeneratedImage> {
  const { mimeType, revisedPrompt } = image;
  if ('base64' in image) {
    // Some answers hold a whole data URL. If its prefix stayed, its letters would be decoded as
    // image data and spoil the file.
    const base64 = image.base64.replace(/^data:image\/\w+;base64,/, '');
    return { bytes: Buffer.from(base64, 'base64'), mimeType, revisedPrompt };
  }
  const download = await fetch(image.url, { timeoutMs: TIMEOUT_MS });
  if (!download.ok) throw errorOf(FAILURES.imageNotLoaded, { reason: ` (${download.status}).` });
  // The type that the download states replaces the one guessed from the answer. Parameters are cut
  // off, so "image/jpeg; charset=binary" becomes "image/jpeg", and an empty type becomes PNG.
  const type = download.contentType.split(';')[0]?.trim() || DEFAULT_MIME;
  // A link can answer with success and still bring an error page or JSON, which would otherwise be
  // stored as a .png file.
  if (/^text\/|\/json$/.test(type)) {
    throw errorOf(FAILURES.imageNotLoaded, { reason: `: the link brought ${type}.` });
  }
  return { bytes: download.bytes, mimeType: type, revisedPrompt };
}

type MakeService = (provider: ImageProviderConfig, model: string, options: ImageGenOptions) => Service;

/**
 * JSON.stringify drops fields that are undefined, so an empty quality or style is not sent at all.
 * The rest object may hold further options, but pixelSize reads only width and height.
 */
const openAIService: MakeService = (provider, model, { prompt, quality, style, ...size }) => ({
  title: 'OpenAI-compatible',
  endpoint: imagesEndpointOf(provider),
  headers: { authorization: `Bearer ${provider.apiKey}` },
  body: {
    model,
    prompt,
    size: pixelSize(size),
    n: 1,
    quality: quality || undefined,
    style: style || undefined,
    // These models always return base64, and refuse requests that set a response format.
    response_format: model.startsWith('gpt-image-') ? undefined : 'b64_json',
  },
  readImage: (answer) => firstOpenAIImage(answer, 'Image provider'),
});

/**
 * The Record type makes the type check fail if a provider type has no entry here. The last two
 * services take a size class in place of pixels: 1920 by 1080 is sent as 2K, and for Nano Banana
 * also as the ratio 16:9.
 */
const SERVICES: Record<ImageProviderConfig['providerType'], MakeService> = {
  'openai-compatible': openAIService,
  'openai-image2': openAIService,
  'volcengine-seedream': (provider, model, { prompt, ...size }) => ({
    title: 'Volcengine Seedream',
    endpoint: imagesEndpointOf(provider),
    headers: { authorization: `Bearer ${provider.apiKey}` },
    body: {
      model,
      prompt,
      size: imageSizeLabel(size),
      response_format: 'url',
      stream: false,
      watermark: false,
      sequential_image_generation: 'disabled',
    },
    readImage: (answer) => firstOpenAIImage(answer, 'Volcengine Seedream'),
  }),
  'google-nano-banana-pro': (provider, model, { prompt, ...size }) => ({
    title: 'Google Nano Banana',
    endpoint: `${baseUrlOf(provider)}/models/${encodeURIComponent(model)}:generateContent`,
    headers: { 'x-goog-api-key': provider.apiKey },
    body: {
      contents: [{ parts: [{ text: prompt }] }],
      generationConfig: {
        responseModalities: ['TEXT', 'IMAGE'],
        imageConfig: { aspectRatio: aspectRatio(size), imageSize: imageSizeLabel(size) },
      },
    },
    readImage: firstGeminiInlineImage,
  }),
};

/**
 * Looks at the first entry of data, then of images. An answer of another shape does not break the
 * reading but ends in noImage.
 */
function firstOpenAIImage(answer: unknown, service: string): AnsweredImage {
  const { data, images, output_format: format } = isRecord(answer) ? answer : {};
  const image = firstOf(data) ?? firstOf(images) ?? {};
  // Formats outside this table, and a missing one, count as PNG.
  const type = { jpeg: 'image/jpeg', jpg: 'image/jpeg', webp: 'image/webp' }[textOr(format, '')];
  const about = {
    mimeType: type ?? DEFAULT_MIME,
    revisedPrompt: textOr(image.revised_prompt, '') || undefined,
  };
  // Base64 is preferred when both are present, which saves a download. Empty strings count as
  // absent.
  if (typeof image.b64_json === 'string' && image.b64_json) return { ...about, base64: image.b64_json };
  if (typeof image.url === 'string' && image.url) return { ...about, url: image.url };
  // Several images may be asked for at once, so that each tells its own failure.
  throw noImage(image.error ? image : answer, `${service} response did not include b64_json or url.`);
}

/** Some services answer with a success, and say in the answer why there is no image. */
function noImage(answer: unknown, missing: string): Error {
  // Without a reason in the answer, the error says only what was missing.
  const reason = messageIn(answer);
  return reason ? errorOf(FAILURES.noImage, { reason: shortReason(reason) }) : new Error(missing);
}

/**
 * Returns the first part of the first candidate that holds image data. If there is none, it looks
 * for the best explanation to put in the error.
 */
function firstGeminiInlineImage(answer: unknown): AnsweredImage {
  const candidate = firstOf(isRecord(answer) ? answer.candidates : undefined);
  const content = isRecord(candidate?.content) ? candidate.content : {};
  const all = Array.isArray(content.parts) ? content.parts.filter(isRecord) : [];
  const parts = all.filter(({ thought }) => thought !== true); // the model may also send its sketches
  for (const part of parts) {
    // Accepts both spellings of the field, as with the MIME type below.
    const image = [part.inlineData, part.inline_data].find((data) => isRecord(data) && data.data);
    if (isRecord(image) && typeof image.data === 'string') {
      const mimeType = textOr(image.mimeType ?? image.mime_type, DEFAULT_MIME);
      return { base64: image.data, mimeType };
    }
  }
  const reason = textOr(candidate?.finishMessage ?? candidate?.finishReason, '');
  // STOP is the normal end and explains nothing. With SAFETY as the finish reason and no finish
  // message, the error gets "SAFETY"; with STOP it gets the text of the parts, and without text
  // the whole answer.
  const isDeclined = reason !== '' && reason !== 'STOP';
  const said = parts.map(({ text }) => textOr(text, '')).join(' '); // the model may decline in words
  throw noImage(
    isDeclined ? reason : said.trim() || answer,
    'Nano Banana Pro response did not include inline image data.',
  );
}

/**
 * Anything but a list that starts with a record gives undefined, so callers can go on with ?? or
 * ?. and need no checks of their own.
 */
function firstOf(list: unknown): Record<string, unknown> | undefined {
  const first: unknown = Array.isArray(list) ? list[0] : undefined;
  return isRecord(first) ? first : undefined;
}
