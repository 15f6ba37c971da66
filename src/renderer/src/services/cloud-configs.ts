import type { CloudAuth, ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import { isRecord, textOr } from '../../../shared/values';
import { changeModelLists, type ModelLists } from './model-lists';

export const CLOUD_PROVIDER_ID = 'cloud-relay';

/** The provider and the models that the cloud account manages, from the answer of the service. */
export function buildCloudConfigs(
  answer: unknown,
  baseUrl: string,
  accessToken: string,
): { provider: ProviderConfig; models: ModelConfig[] } {
  const config = isRecord(answer) && isRecord(answer.config) ? answer.config : {};
  if (!Array.isArray(config.models)) throw new Error('The cloud service sent no list of models');
  const entries = config.models.filter(isRecord).flatMap((entry) => {
    const id = textOr(entry.id, '');
    return id ? [{ id, name: textOr(entry.name, '') || id }] : [];
  });
  return {
    provider: {
      id: CLOUD_PROVIDER_ID,
      name: 'Marigrove 托管服务',
      baseURL: `${baseUrl.replace(/\/+$/, '')}/api/relay`,
      apiKey: accessToken,
      enabled: true,
      createdAt: Date.now(),
      isCloud: true,
    },
    models: entries.map(({ id, name }, place) => ({
      id: `cloud-${id}`,
      providerId: CLOUD_PROVIDER_ID,
      modelId: id,
      name,
      role: place === 0 ? 'primary' : 'secondary',
      isDefault: place === 0,
      isCloud: true,
    })),
  };
}

/** Updates the managed provider and models. Returns false when the person signed out meanwhile. */
export async function pullCloudAIConfig(baseUrl: string, accessToken: string): Promise<boolean> {
  const answer = await window.api.cloudFetch({
    url: `${baseUrl.replace(/\/$/, '')}/api/ai-configs`,
    method: 'GET',
    headers: { Authorization: `Bearer ${accessToken}` },
  });
  if (!answer.ok) throw new Error(`Cloud AI config pull failed (${answer.status})`);

  let isCurrent = false;
  await changeModelLists(async (stored) => {
    const account = (await window.api.getConfig('cloudAuth')) as CloudAuth | null;
    isCurrent = account?.status === 'signed_in' && account.accessToken === accessToken;
    if (!isCurrent) return {};
    await window.api.setConfig('cloudAiConfig', answer.data);
    const { provider, models } = buildCloudConfigs(answer.data, baseUrl, accessToken);
    const own = withoutCloud(stored);
    return { providers: [...own.providers, provider], models: [...own.models, ...models] };
  });
  return isCurrent;
}

/**
 * Removes the managed provider and models after a sign-out. Save the signed-out state first, or a pull that is still
 * running could bring them back.
 */
export async function clearCloudConfigs(): Promise<void> {
  await changeModelLists(async (stored) => {
    await window.api.setConfig('cloudAiConfig', null);
    return withoutCloud(stored);
  });
}

const withoutCloud = ({ providers, models }: ModelLists) => ({
  providers: providers.filter(({ id }) => id !== CLOUD_PROVIDER_ID),
  models: models.filter(({ isCloud }) => !isCloud),
});
