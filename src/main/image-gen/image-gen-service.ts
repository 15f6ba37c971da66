/*
 * Makes an image from a prompt and stores it in the vault. Each call reads the configuration anew,
 * takes the first entry of eligibleProviders, lets requestImage fetch the bytes and gives them to
 * writeImageFile. No other provider is tried when that one fails. ImageGenDeps carries the
 * settings, the vault path and the HTTP client, so that generateImageWithDeps runs without the
 * real ones.
 */
import { failureMessage, hideSecrets, type HttpClient, sendRequest } from '../../platform/http';
import { resolveLinkedProvider } from '../../shared/image-provider-links';
import type { ImageGenOptions, ImageGenResult } from '../../shared/types/images';
import type { ImageGenConfig, ImageProviderConfig, ProviderConfig } from '../../shared/types/settings';
import { getImageGenConfig, getProviders } from '../settings/config-store';
import { getVaultPath } from '../vault/current-vault';
import { writeImageFile } from './image-files';
import { requestImage } from './request-image';

export interface ImageGenDeps {
  getConfig: () => ImageGenConfig;
  /**
   * When left out, links are resolved against an empty list.
   */
  getProviders?: () => ProviderConfig[];
  getVaultPath: () => string;
  fetch: HttpClient;
}

export const generateImage = (options: ImageGenOptions, signal?: AbortSignal): Promise<ImageGenResult> =>
  generateImageWithDeps(options, {
    getConfig: getImageGenConfig,
    getProviders,
    getVaultPath,
    // The signal goes into each request of the run, so an abort covers the download of an image
    // URL as well as the generation.
    fetch: (address, request) => sendRequest(address, { ...request, signal }),
  });

/** Generates an image with the first provider that is ready. Errors are returned, not thrown. */
export async function generateImageWithDeps(
  options: ImageGenOptions,
  deps: ImageGenDeps,
): Promise<ImageGenResult> {
  const config = deps.getConfig();
  const [provider] = eligibleProviders(config, deps.getProviders?.() ?? []);
  if (!provider) return failed('NOT_CONFIGURED', 'Image generation is not configured.');
  // Checked before the request, so that no image is generated that could not be stored.
  const vaultPath = deps.getVaultPath();
  if (!vaultPath) return failed('VAULT_NOT_CONFIGURED', 'Vault path is not configured.');
  try {
    const { prompt } = options;
    // An empty model name also falls back to the default.
    const model = options.model || provider.defaultModel;
    const image = await requestImage(provider, model, options, deps.fetch);
    const file = await writeImageFile(image, prompt, vaultPath, config.outputSubdir);
    const { mimeType, revisedPrompt } = image;
    return {
      success: true,
      ...file,
      mimeType,
      providerName: provider.name,
      model,
      prompt,
      ...(revisedPrompt && { revisedPrompt }),
    };
  } catch (error) {
    // The key comes from the resolved provider, so it is the one that the request was sent with.
    const message = hideSecrets(failureMessage(error), [provider.apiKey]);
    return failed('GENERATION_FAILED', message || 'Image generation failed.');
  }
}

const failed = (
  error: Extract<ImageGenResult, { success: false }>['error'],
  message: string,
): ImageGenResult => ({
  success: false,
  error,
  message,
});

/** The providers that are ready, the default one first. */
export function eligibleProviders(
  { providers, defaultProviderId }: ImageGenConfig,
  llmProviders: ProviderConfig[],
): ImageProviderConfig[] {
  // Links are resolved before the filter, so that it judges the key and the active flag that the
  // request will use.
  const ready = providers
    .map((provider) => resolveLinkedProvider(provider, llmProviders))
    .filter(({ active, apiKey }) => active && apiKey);
  const isDefault = ({ id }: ImageProviderConfig) => Number(id === defaultProviderId);
  // The sort is stable: a, b, c with the default c become c, a, b. If the default is not ready,
  // the configured order stays.
  return ready.toSorted((a, b) => isDefault(b) - isDefault(a));
}
