/*
 * Answers the requests of the settings page about web search by reading and writing the stored
 * search config. Each edit reads the config anew, builds a changed copy and passes it to
 * setSearchConfig, so no provider data is held here between calls. Bad input, a failed connection
 * test and a failed skill reset come back as { success: false, message } instead of an exception.
 * The channels answer only after registerWebSearchHandlers has run, which also receives the
 * function that reinstalls the preset skills.
 */
import { failureMessage, hideSecrets, sendRequest } from '../../platform/http';
import { FAILURES, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { replaceById } from '../../shared/replace-by-id';
import type { EditOutcome, TestOutcome } from '../../shared/types/outcome';
import type { PresetSkillReset, SearchProviderList } from '../../shared/types/search';
import type { SearchProviderConfig } from '../../shared/types/settings';
import type { PresetSyncResult } from '../../shared/types/skills';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getSearchConfig, setSearchConfig } from '../settings/config-store';
import { getVaultPath } from '../vault/current-vault';
import { BUILTIN_SEARCH_PROVIDERS, buildAuthHeaders, PROVIDER_DESCRIPTIONS } from './search-providers';

const logger = log.scope('web-search');
const TEST_TIMEOUT_MS = 10_000;

/** Reinstalls the preset skills and overwrites all changes. */
type ForceSyncPresetSkills = (vaultPath: string) => Promise<PresetSyncResult>;

export function registerWebSearchHandlers(forceSyncPresetSkills: ForceSyncPresetSkills): void {
  handle(IPC_CHANNELS.SEARCH_GET_PROVIDERS, listProviders);
  handle(IPC_CHANNELS.SEARCH_SAVE_PROVIDER, saveProvider);
  handle(IPC_CHANNELS.SEARCH_DELETE_PROVIDER, deleteProvider);
  handle(IPC_CHANNELS.SEARCH_SET_DEFAULT, setDefault);
  handle(IPC_CHANNELS.SEARCH_TEST_PROVIDER, testSearchProvider);
  handle(IPC_CHANNELS.SEARCH_RESET_PRESET_SKILLS, () => resetPresetSkills(forceSyncPresetSkills));
}

/** The presets come first, each as it was last saved. */
function listProviders(): SearchProviderList {
  const { providers, defaultProviderId } = getSearchConfig();
  // The order is that of BUILTIN_SEARCH_PROVIDERS, not of the stored list. With "exa" and a custom
  // "x" stored, the page gets bocha, metaso, exa as stored, brave, jina, then x.
  const presets = BUILTIN_SEARCH_PROVIDERS.map(
    (preset) => providers.find(({ id }) => id === preset.id) ?? { ...preset, apiKey: '' },
  );
  // Leaves out the saved presets, which would otherwise be listed twice.
  const others = providers.filter(({ id }) => !BUILTIN_SEARCH_PROVIDERS.some((preset) => preset.id === id));
  return { providers: [...presets, ...others], defaultProviderId, descriptions: PROVIDER_DESCRIPTIONS };
}

function saveProvider(provider: SearchProviderConfig): EditOutcome {
  // The declared types do not hold at run time for values that come over IPC, so a missing field
  // becomes '' and a number becomes text before trim is called.
  const [name, baseURL, apiKey] = [provider.name, provider.baseURL, provider.apiKey].map((text) =>
    String(text ?? '').trim(),
  ) as [string, string, string];
  if (!provider.id || !name) return { success: false, message: textOf(FAILURES.nameMissing) };
  // An empty base URL may be saved; testSearchProvider is what reports it as missing. This check
  // must precede the next one, because new URL throws on text that it cannot parse.
  if (baseURL && !URL.canParse(baseURL)) return { success: false, message: textOf(FAILURES.invalidBaseUrl) };
  // Parsing alone is not enough: "localhost:8080" parses too, with "localhost:" as its protocol,
  // and is turned down here.
  if (baseURL && !/^https?:$/.test(new URL(baseURL).protocol)) {
    return { success: false, message: textOf(FAILURES.baseUrlNotWeb) };
  }
  // The key alone decides whether a provider is enabled, whatever the page sent. A key of blanks
  // is trimmed to '' and disables it.
  const saved = { ...provider, name, baseURL, apiKey, enabled: apiKey !== '' };
  const config = getSearchConfig();
  setSearchConfig({ ...config, providers: replaceById(config.providers, saved) });
  logger.debug(`Saved provider: ${provider.id}`);
  return { success: true };
}

function deleteProvider(providerId: string): EditOutcome {
  const { providers, defaultProviderId } = getSearchConfig();
  // A deleted preset stays in the list of the page, since listProviders then shows its unsaved
  // form with an empty key.
  setSearchConfig({
    providers: providers.filter(({ id }) => id !== providerId),
    defaultProviderId: defaultProviderId === providerId ? '' : defaultProviderId,
  });
  logger.debug(`Deleted provider: ${providerId}`);
  return { success: true };
}

function setDefault(providerId: string): EditOutcome {
  // The default is stored twice, as a flag on each provider and as defaultProviderId. Both are
  // written together, because getOrderedProviders sorts by the flag while listProviders returns
  // the id.
  const providers = getSearchConfig().providers.map((provider) => ({
    ...provider,
    isDefault: provider.id === providerId,
  }));
  setSearchConfig({ providers, defaultProviderId: providerId });
  logger.debug(`Default set to: ${providerId}`);
  return { success: true };
}

/** Any HTTP status proves that the service can be reached; only 401 and 403 say something about the API key. */
async function testSearchProvider(provider: SearchProviderConfig): Promise<TestOutcome> {
  const address = provider.baseURL.replace(/\/+$/, '');
  if (!address) return { success: false, message: textOf(FAILURES.noBaseUrl) };
  try {
    const { status } = await sendRequest(address, {
      method: 'HEAD',
      headers: buildAuthHeaders(provider),
      timeoutMs: TEST_TIMEOUT_MS,
    });
    // A status of 404 therefore still gives a success, with the number shown in the message.
    return status === 401 || status === 403
      ? { success: false, message: textOf(FAILURES.searchKeyRefused, { status }) }
      : { success: true, message: `Connected to ${provider.name} (HTTP ${status})` };
  } catch (error) {
    // The reason is shown to the person, so the key is handed over to be hidden in it.
    const reason = hideSecrets(failureMessage(error), [provider.apiKey]);
    return { success: false, message: textOf(FAILURES.noConnection, { reason }) };
  }
}

async function resetPresetSkills(forceSyncPresetSkills: ForceSyncPresetSkills): Promise<PresetSkillReset> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return { success: false, message: `${FAILURES.noVaultPath.text}.` };
  try {
    const result = await forceSyncPresetSkills(vaultPath);
    const { installed, errors } = result;
    logger.info(`Reset preset skills: ${installed.length} installed, ${errors.length} errors`);
    const problems = errors.length > 0 ? `, ${errors.length} errors` : '';
    // Single errors do not make the reset a failure: 4 installed and 2 errors give "Updated 4
    // skills, 2 errors". The lists themselves go along in the spread result.
    return { success: true, message: `Updated ${installed.length} skills${problems}`, ...result };
  } catch (error) {
    return { success: false, message: textOf(FAILURES.skillsNotReset, { reason: failureMessage(error) }) };
  }
}
