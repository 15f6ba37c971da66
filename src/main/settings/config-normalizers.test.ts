/*
 * Feeds damaged settings to the normalizers and checks what is repaired, what is dropped and what
 * falls back to a default. The comparisons are mostly strict: a key with the value undefined
 * counts as a difference, so they also prove that absent optional fields and unknown ones leave no
 * key behind.
 */
import { expect, test } from 'vitest';

import {
  DEFAULT_IMAGE_GEN_CONFIG,
  DEFAULT_PET_CONFIG,
  DEFAULT_SEARCH_CONFIG,
  DEFAULT_TTS_CONFIG,
} from '../../shared/default-settings';
import {
  normalizeImageGenConfig,
  normalizeLangfuseConfig,
  normalizePetConfig,
  normalizeScheduleJob,
  normalizeScheduleStore,
  normalizeSearchConfig,
  normalizeTTSConfig,
} from './config-normalizers';

test('tracing settings fall back field by field', () => {
  // "yes" is not a boolean and 123 is not a text, so these two take their defaults while their
  // neighbours stay.
  const stored = { enabled: 'yes', host: 'https://trace.test', publicKey: 123, secretKey: 's' };
  expect(normalizeLangfuseConfig(stored)).toStrictEqual({
    enabled: false,
    host: 'https://trace.test',
    publicKey: '',
    secretKey: 's',
  });
  expect(normalizeLangfuseConfig({ ...stored, userId: 'me' }).userId).toBe('me');
});

test('an image provider of an unknown type is repaired, a search provider of one is dropped', () => {
  const provider = { id: 'a', name: 'A', baseURL: '', apiKey: 'k' };
  // The four members have no type, an unknown type, no id, and no record at all. The first two
  // survive as image providers, even with the same id, but none of them can be a search provider.
  const members = [provider, { ...provider, providerType: 'unknown' }, { ...provider, id: '' }, 'text'];
  const image = { ...provider, providerId: '', defaultModel: '', active: false };

  expect(
    normalizeImageGenConfig({ providers: members, outputSubdir: 123 }, DEFAULT_IMAGE_GEN_CONFIG),
  ).toStrictEqual({
    providers: [
      { ...image, providerType: 'openai-compatible' },
      { ...image, providerType: 'openai-compatible' },
    ],
    defaultProviderId: '',
    outputSubdir: 'images',
  });
  expect(
    normalizeSearchConfig(
      { providers: [...members, { ...provider, providerType: 'brave', note: 1 }], defaultProviderId: 'a' },
      DEFAULT_SEARCH_CONFIG,
    ),
  ).toStrictEqual({
    providers: [{ ...provider, providerType: 'brave', enabled: false, isDefault: false }],
    defaultProviderId: 'a',
  });
});

test('the pet and speech settings keep what is well formed', () => {
  const defaults = { ...DEFAULT_PET_CONFIG, importedPetPaths: ['default'] };
  expect(normalizePetConfig({ petType: 'invalid', importedPetPaths: ['one', 2] }, defaults)).toStrictEqual({
    ...DEFAULT_PET_CONFIG,
    importedPetPaths: ['one'],
  });
  // A section without paths means an empty list. The default paths only apply when the whole
  // section is unusable, as in the next line.
  expect(normalizePetConfig({}, defaults).importedPetPaths).toEqual([]);
  expect(normalizePetConfig(null, defaults).importedPetPaths).toEqual(['default']);
  expect(normalizeTTSConfig({ apiKey: 'k', defaultVoice: false }, DEFAULT_TTS_CONFIG)).toStrictEqual({
    ...DEFAULT_TTS_CONFIG,
    apiKey: 'k',
  });
});

/**
 * The creation time of 0 is deliberate input for the checks: they ask for a number, not for a
 * truthy value.
 */
const job = {
  id: 'j',
  name: 'Morning',
  schedule: { kind: 'cron', expr: '0 8 * * *', tz: 'Asia/Shanghai' },
  status: 'active',
  prompt: 'Plan my day',
  lastResult: { jobId: 'j', startedAt: 1, finishedAt: 2, success: true, output: 'Done' },
  runCount: 3,
  createdAt: 0,
  updatedAt: 2,
};

test('a well-formed job is kept whole, its doubtful fields are dropped', () => {
  // A wrong optional field costs only itself, and a wrong skill id only that entry. False is a
  // real value for notify and must survive.
  const extra = { skillIds: ['s1', 123, 's2'], startAt: 'soon', notify: false, unknown: 1 };
  expect(normalizeScheduleStore({ jobs: [{ ...job, ...extra }, { id: 'x' }] })).toStrictEqual({
    enabled: true,
    jobs: [{ ...job, skillIds: ['s1', 's2'], notify: false }],
  });
  expect(normalizeScheduleStore([])).toStrictEqual({ enabled: true, jobs: [] });
});

// Each case replaces one required field of the good job. The schedule is replaced as a whole, so
// "every" has no interval and nothing of the cron expression is left to help it.
test.each([
  { schedule: { kind: 'at', atMs: '5' } },
  { schedule: { kind: 'every' } },
  { schedule: { kind: 'weekly', expr: 'x' } },
  { status: 'running' },
  { name: 5 },
  { runCount: '3' },
])('a job with %j is no job', (broken) => {
  expect(normalizeScheduleJob({ ...job, ...broken })).toBeUndefined();
});
