/*
 * Answers requests about image providers: it lists, edits and tests them, and passes the making
 * and reading of pictures on. All state lies in the settings store. An edit reads the
 * configuration, replaces one part and writes the whole back without waiting in between, so two
 * edits cannot mix. Listing shows a linked provider with its source's address and key, so what
 * comes back for saving or testing may carry borrowed values; withOwnAddress sorts these out.
 */
import { failureMessage, hideSecrets, sendRequest, shortReason } from '../../platform/http';
import { FAILURES, textOf } from '../../shared/failures';
import { BUILTIN_IMAGE_PROVIDERS } from '../../shared/image-presets';
import { resolveLinkedProvider } from '../../shared/image-provider-links';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { replaceById } from '../../shared/replace-by-id';
import type { ImageProviderList } from '../../shared/types/images';
import type { EditOutcome, TestOutcome } from '../../shared/types/outcome';
import type { ImageProviderConfig } from '../../shared/types/settings';
import { tryTo } from '../../shared/values';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getImageGenConfig, getProviders, setImageGenConfig } from '../settings/config-store';
import { getImageDataUrl } from './image-files';
import { generateImage } from './image-gen-service';
import {
  baseUrlOf,
  imagesEndpointOf,
  isBuiltinProvider,
  PROVIDER_DESCRIPTIONS,
  providerType,
} from './image-providers';

const logger = log.scope('image-gen');
const TEST_TIMEOUT_MS = 10_000;

export function registerImageGenHandlers(): void {
  handle(IPC_CHANNELS.IMAGE_GET_PROVIDERS, listProviders);
  handle(IPC_CHANNELS.IMAGE_SAVE_PROVIDER, saveProvider);
  handle(IPC_CHANNELS.IMAGE_DELETE_PROVIDER, deleteProvider);
  handle(IPC_CHANNELS.IMAGE_SET_DEFAULT, setDefault);
  handle(IPC_CHANNELS.IMAGE_TEST_PROVIDER, testImageProviderConnection);
  // The arrow hands on the first argument alone, whatever else a request carries.
  handle(IPC_CHANNELS.IMAGE_GENERATE, (options) => generateImage(options));
  handle(IPC_CHANNELS.IMAGE_GET_DATA, getImageDataUrl);
}

/** The presets come first, each as it was last saved. */
function listProviders(): ImageProviderList {
  const { providers, defaultProviderId } = getImageGenConfig();
  const globalProviders = getProviders();
  const presets = BUILTIN_IMAGE_PROVIDERS.map(
    (preset) => providers.find(({ id }) => id === preset.id) ?? preset,
  );
  const others = providers.filter(({ id }) => !isBuiltinProvider(id));
  // Links are resolved for this answer only. The stored records stay as they are, so a changed
  // source shows up at the next listing.
  return {
    providers: [...presets, ...others].map((provider) => resolveLinkedProvider(provider, globalProviders)),
    defaultProviderId,
    descriptions: PROVIDER_DESCRIPTIONS,
    globalProviders,
  };
}

function saveProvider(provider: ImageProviderConfig): EditOutcome & { saved?: ImageProviderConfig } {
  if (!provider.id || !provider.name) {
    return { success: false, message: textOf(FAILURES.nameMissing) };
  }
  // The sender's own active flag is overwritten: a link or a key is what makes a provider active.
  // The address has to be sorted out before the new record is stored, since that needs the old
  // one.
  const saved = { ...withOwnAddress(provider), active: Boolean(provider.providerId || provider.apiKey) };
  const config = getImageGenConfig();
  setImageGenConfig({ ...config, providers: replaceById(config.providers, saved) });
  logger.debug(`Saved provider: ${provider.id}`);
  // The address may differ from the one that was sent, so the caller gets the record back to go on
  // with.
  return { success: true, saved };
}

/**
 * A linked provider is listed with the address and the key of its source, while its record keeps its own address. That one
 * takes the place of the source's, which must not get a key that belongs to another service.
 */
function withOwnAddress(provider: ImageProviderConfig): ImageProviderConfig {
  const stored = getImageGenConfig().providers.find(({ id }) => id === provider.id);
  // The source is that of the stored link, not of the sent one, because the link may just have
  // been removed.
  const source = getProviders().find(({ id }) => id === stored?.providerId);
  // Without a source this compares undefined with a string, so the provider goes through
  // unchanged.
  const isBorrowed = source?.baseURL.trim() === provider.baseURL.trim();
  const keepsSourceKey = !provider.providerId && provider.apiKey === source?.apiKey;
  return !stored || !isBorrowed || keepsSourceKey ? provider : { ...provider, baseURL: stored.baseURL };
}

function deleteProvider(providerId: string): EditOutcome {
  const config = getImageGenConfig();
  // A default that pointed to the deleted provider is cleared. A preset does not vanish from the
  // list: without its record it appears in its built-in form again.
  setImageGenConfig({
    ...config,
    providers: config.providers.filter(({ id }) => id !== providerId),
    defaultProviderId: config.defaultProviderId === providerId ? '' : config.defaultProviderId,
  });
  logger.debug(`Deleted provider: ${providerId}`);
  return { success: true };
}

function setDefault(providerId: string): EditOutcome {
  setImageGenConfig({ ...getImageGenConfig(), defaultProviderId: providerId });
  logger.debug(`Default set to: ${providerId}`);
  return { success: true };
}

/** Asks for the list of models, which costs nothing and needs a valid key. */
async function testImageProviderConnection(sent: ImageProviderConfig): Promise<TestOutcome> {
  // An unlinked provider is tested at the address under which it would be saved, so a new key does
  // not go to the former source. A linked one is tested as it was sent.
  const provider = sent.providerId ? sent : withOwnAddress(sent);
  const { apiKey, name } = provider;
  const isGoogle = providerType(provider) === 'google-nano-banana-pro';
  // The key is encoded because a bare plus sign in a query can be read as a blank. For the others
  // the end of the path is exchanged: '/v1/images/generations' becomes '/v1/models'.
  const endpoint = isGoogle
    ? `${baseUrlOf(provider)}/models?key=${encodeURIComponent(apiKey)}`
    : imagesEndpointOf(provider).replace(/images\/generations$/, 'models');
  const headers: Record<string, string> = isGoogle ? {} : { authorization: `Bearer ${apiKey}` };
  try {
    const answer = await sendRequest(endpoint, { headers, timeoutMs: TEST_TIMEOUT_MS });
    const text = answer.text();
    if (!answer.ok) {
      // The service may repeat the key in its answer. It is hidden before the text is shortened,
      // as a key cut in half would no longer be recognised.
      const reason = shortReason(hideSecrets(text, [apiKey]));
      return { success: false, message: `HTTP ${answer.status}${reason && `: ${reason}`}` };
    }
    // Any web page answers with a success; only the service itself has a list of models.
    if (!isModelList(text)) return { success: false, message: FAILURES.noModelList.text };
    return { success: true, message: `Connected to ${isGoogle ? 'Google AI' : name}` };
  } catch (error) {
    const reason = hideSecrets(failureMessage(error), [apiKey]);
    return { success: false, message: textOf(FAILURES.noConnection, { reason }) };
  }
}

function isModelList(text: string): boolean {
  const list = tryTo((): unknown => JSON.parse(text));
  // The check for null is needed because its typeof is 'object' too, and the in operator would
  // throw on it. An object with an error field is refused even if the status was a success.
  return typeof list === 'object' && list !== null && !('error' in list);
}
