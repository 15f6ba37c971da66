/*
 * Turns stored settings of unknown shape into typed objects that the rest of the program can use
 * without further checks. The functions for whole sections always return a usable section and
 * replace wrong fields by defaults. Those for single members, such as a provider or a job, return
 * undefined when something essential is missing, and the list helper then leaves the member out.
 * Results are built from known fields only, so anything else in the stored data is lost with the
 * next save of the result.
 */
import { DEFAULT_LANGFUSE_CONFIG } from '../../shared/default-settings';
import type { ExecutionResult, JobSchedule, ScheduleJob, ScheduleStore } from '../../shared/types/schedule';
import {
  IMAGE_PROVIDER_TYPES,
  SEARCH_PROVIDER_TYPES,
  type ImageGenConfig,
  type ImageProviderConfig,
  type LangfuseConfig,
  type PetConfig,
  type SearchConfig,
  type SearchProviderConfig,
  type TTSConfig,
} from '../../shared/types/settings';
import { booleanOr, isRecord, optionalText, textList, textOr, withoutAbsent } from '../../shared/values';

// Each function normalizes a stored section, which may be damaged or written by another program, and never throws.

export function normalizeLangfuseConfig(stored: unknown): LangfuseConfig {
  const defaults = DEFAULT_LANGFUSE_CONFIG;
  // A copy, so that a caller who changes the result does not change the shared defaults.
  if (!isRecord(stored)) return { ...defaults };
  // The user id is the only optional field. When it is no text, its key is left out and not set to
  // undefined.
  return withoutAbsent({
    enabled: booleanOr(stored.enabled, defaults.enabled),
    host: textOr(stored.host, defaults.host),
    publicKey: textOr(stored.publicKey, defaults.publicKey),
    secretKey: textOr(stored.secretKey, defaults.secretKey),
    userId: optionalText(stored.userId),
  });
}

export function normalizeTTSConfig(stored: unknown, defaults: TTSConfig): TTSConfig {
  if (!isRecord(stored)) return { ...defaults };
  return {
    apiKey: textOr(stored.apiKey, defaults.apiKey),
    defaultVoice: textOr(stored.defaultVoice, defaults.defaultVoice),
    outputPath: textOr(stored.outputPath, defaults.outputPath),
  };
}

/**
 * Only the id and the name are essential. Any other field gets a neutral value, and a missing type
 * is repaired.
 */
export function normalizeImageProvider(stored: unknown): ImageProviderConfig | undefined {
  if (!isRecord(stored)) return undefined;
  const provider: ImageProviderConfig = {
    id: textOr(stored.id, ''),
    name: textOr(stored.name, ''),
    providerId: textOr(stored.providerId, ''),
    baseURL: textOr(stored.baseURL, ''),
    apiKey: textOr(stored.apiKey, ''),
    defaultModel: textOr(stored.defaultModel, ''),
    // The first image providers were stored without a type, and all of them were of this one.
    providerType: oneOf(IMAGE_PROVIDER_TYPES, stored.providerType) ?? 'openai-compatible',
    active: booleanOr(stored.active, false),
  };
  // A missing or non-text id has become an empty text above, so this one check covers absent,
  // wrong and empty values alike.
  return provider.id && provider.name ? provider : undefined;
}

export function normalizeImageGenConfig(stored: unknown, defaults: ImageGenConfig): ImageGenConfig {
  // The list is copied as well, because a spread alone would share the array with the defaults.
  // The providers in it are still the same objects.
  if (!isRecord(stored)) return { ...defaults, providers: [...defaults.providers] };
  // In a record without a valid list the providers become empty. The default providers only stand
  // in for a section that is no record.
  return {
    providers: normalizeList(stored.providers, normalizeImageProvider),
    defaultProviderId: textOr(stored.defaultProviderId, defaults.defaultProviderId),
    outputSubdir: textOr(stored.outputSubdir, defaults.outputSubdir),
  };
}

export function normalizeSearchProvider(stored: unknown): SearchProviderConfig | undefined {
  if (!isRecord(stored)) return undefined;
  // Settled before the other fields, since without a known type there is nothing worth building.
  const providerType = oneOf(SEARCH_PROVIDER_TYPES, stored.providerType);
  if (!providerType) return undefined; // no default: every search service has its own response format
  const provider: SearchProviderConfig = {
    id: textOr(stored.id, ''),
    name: textOr(stored.name, ''),
    providerType,
    baseURL: textOr(stored.baseURL, ''),
    apiKey: textOr(stored.apiKey, ''),
    enabled: booleanOr(stored.enabled, false),
    isDefault: booleanOr(stored.isDefault, false),
  };
  return provider.id && provider.name ? provider : undefined;
}

export function normalizeSearchConfig(stored: unknown, defaults: SearchConfig): SearchConfig {
  if (!isRecord(stored)) return { ...defaults, providers: [...defaults.providers] };
  // The default id is taken over as it is, even if the provider it names has just been dropped
  // from the list. Whoever looks it up must expect to find nothing.
  return {
    providers: normalizeList(stored.providers, normalizeSearchProvider),
    defaultProviderId: textOr(stored.defaultProviderId, defaults.defaultProviderId),
  };
}

export function normalizePetConfig(stored: unknown, defaults: PetConfig): PetConfig {
  if (!isRecord(stored)) return { ...defaults, importedPetPaths: textList(defaults.importedPetPaths) };
  // Two fields ignore the passed defaults: a type other than "codex" becomes "obsidian", and
  // missing paths become an empty list.
  return {
    enabled: booleanOr(stored.enabled, defaults.enabled),
    petType: stored.petType === 'codex' ? 'codex' : 'obsidian',
    selectedPetId: textOr(stored.selectedPetId, defaults.selectedPetId),
    importedPetPaths: textList(stored.importedPetPaths),
    companionEnabled: booleanOr(stored.companionEnabled, defaults.companionEnabled),
    companionModelId: textOr(stored.companionModelId, defaults.companionModelId),
  };
}

export function normalizeScheduleStore(stored: unknown): ScheduleStore {
  // An unusable section is treated like an empty one, which yields an enabled store without jobs.
  const section = isRecord(stored) ? stored : {};
  return {
    enabled: booleanOr(section.enabled, true),
    jobs: normalizeList(section.jobs, normalizeScheduleJob),
  };
}

/**
 * Stricter than the providers: a required field of the wrong type is not repaired, and the whole
 * job is refused. An optional field that is wrong is merely left out.
 */
export function normalizeScheduleJob(stored: unknown): ScheduleJob | undefined {
  if (!isRecord(stored)) return undefined;
  // Taken out into constants so that the type checks below also hold for the values in the
  // returned object.
  const { id, name, prompt, runCount, createdAt, updatedAt } = stored;
  const schedule = normalizeSchedule(stored.schedule);
  const status = oneOf(['active', 'paused', 'done'] as const, stored.status);
  if (!schedule || !status) return undefined;
  // Only the type matters here: unlike with providers, an empty name or prompt is accepted.
  if (typeof id !== 'string' || typeof name !== 'string' || typeof prompt !== 'string') return undefined;
  if (typeof runCount !== 'number' || typeof createdAt !== 'number' || typeof updatedAt !== 'number') {
    return undefined;
  }
  // A skill list of [123] becomes an empty list, whereas a value that is no list leaves no key at
  // all. Readers can thus tell "no skills" from "not set".
  return withoutAbsent({
    id,
    name,
    schedule,
    status,
    prompt,
    skillIds: Array.isArray(stored.skillIds) ? textList(stored.skillIds) : undefined,
    startAt: optionalNumber(stored.startAt),
    modelId: optionalText(stored.modelId),
    writeToFile: optionalBoolean(stored.writeToFile),
    notify: optionalBoolean(stored.notify),
    lastRunAt: optionalNumber(stored.lastRunAt),
    nextRunAt: optionalNumber(stored.nextRunAt),
    missedAt: optionalNumber(stored.missedAt),
    failedAt: optionalNumber(stored.failedAt),
    lastResult: normalizeExecutionResult(stored.lastResult),
    runCount,
    createdAt,
    updatedAt,
  });
}

/**
 * Accepts a schedule only when its kind comes with the matching value, and keeps just the fields
 * of that kind: { kind: 'at', atMs: 5, expr: 'x' } becomes { kind: 'at', atMs: 5 }. Ranges and the
 * syntax of the cron expression are not checked, so a caller can still meet an expression that
 * does not parse.
 */
export function normalizeSchedule(stored: unknown): JobSchedule | undefined {
  if (!isRecord(stored)) return undefined;
  const { kind, atMs, everyMs, expr } = stored;
  if (kind === 'at' && typeof atMs === 'number') return { kind, atMs };
  if (kind === 'every' && typeof everyMs === 'number') return { kind, everyMs };
  if (kind === 'cron' && typeof expr === 'string') {
    return withoutAbsent({ kind, expr, tz: optionalText(stored.tz) });
  }
  return undefined;
}

/**
 * Refusing a damaged result does not harm the job it belongs to, which is then kept without a last
 * result.
 */
export function normalizeExecutionResult(stored: unknown): ExecutionResult | undefined {
  if (!isRecord(stored)) return undefined;
  const { jobId, startedAt, finishedAt, success } = stored;
  if (typeof jobId !== 'string' || typeof success !== 'boolean') return undefined;
  if (typeof startedAt !== 'number' || typeof finishedAt !== 'number') return undefined;
  return withoutAbsent({
    jobId,
    startedAt,
    finishedAt,
    success,
    output: optionalText(stored.output),
    error: optionalText(stored.error),
  });
}

/**
 * Anything but an array counts as an empty list. The order and any duplicates stay: of [good,
 * 'text', good] both good members remain. Only undefined marks a member as refused.
 */
function normalizeList<T>(stored: unknown, normalize: (member: unknown) => T | undefined): T[] {
  const members: unknown[] = Array.isArray(stored) ? stored : [];
  return members.map(normalize).filter((member) => member !== undefined);
}

/**
 * Returns the entry of the known list, which gives the result its narrow type without a cast. The
 * comparison is exact, so "Active" does not match "active".
 */
const oneOf = <T extends string>(known: readonly T[], value: unknown): T | undefined =>
  known.find((one) => one === value);

/**
 * Numbers in text form are not converted: "5" is dropped, while 0 is kept.
 */
const optionalNumber = (value: unknown) => (typeof value === 'number' ? value : undefined);
/**
 * Keeps false apart from a missing value, which a check for truthiness would mix up.
 */
const optionalBoolean = (value: unknown) => (typeof value === 'boolean' ? value : undefined);
