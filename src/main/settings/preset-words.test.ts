/*
 * Gathers the names, descriptions, voice names and key labels of the built-in presets and puts
 * them through `sayPreset` for English. A text that still holds a Chinese character fails the
 * test.
 */
import { expect, test } from 'vitest';

import { BUILTIN_IMAGE_PROVIDERS } from '../../shared/image-presets';
import { sayPreset } from '../../shared/preset-words';
import { PROVIDER_DESCRIPTIONS } from '../image-gen/image-providers';
import { TTS_PROVIDER_PRESETS } from '../tts/presets';
import { BUILTIN_SEARCH_PROVIDERS } from '../web-search/search-providers';

test('an English window has words for whatever the presets say in Chinese', () => {
  const texts = [
    ...BUILTIN_SEARCH_PROVIDERS.map(({ name }) => name),
    ...BUILTIN_IMAGE_PROVIDERS.map(({ name }) => name),
    ...Object.values(PROVIDER_DESCRIPTIONS),
    ...TTS_PROVIDER_PRESETS.flatMap(({ name, description, provider: { voices, auth_vars } }) => [
      name,
      description,
      ...voices.map((voice) => voice.name),
      ...Object.values(auth_vars).map(({ label }) => label),
    ]),
  ];
  // Comparing the leftover texts themselves with an empty list makes a failure print what lacks
  // English words.
  expect(texts.map((text) => sayPreset(text, 'en')).filter((text) => /\p{Script=Han}/u.test(text))).toEqual(
    [],
  );
});
