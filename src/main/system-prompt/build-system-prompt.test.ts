/*
 * Tests the assembled system prompt through its public functions, with settings written to the
 * real config store instead of mocks. Each test first sets providers, language or switched-off
 * tools, then builds the prompt and looks at one section or at the whole. Since the store is
 * shared, settings carry over from test to test unless they are reset.
 */
import { beforeEach, expect, test } from 'vitest';

import type { ImageProviderConfig, SearchProviderConfig } from '../../shared/types/settings';
import { saveProviders, setConfig, setImageGenConfig, setSearchConfig } from '../settings/config-store';
import {
  buildStaticSystemPrompt,
  buildSystemPrompt,
  getDefaultCustomization,
  getSectionMeta,
} from './build-system-prompt';
import { describeEnvironment } from './sections/environment';

const imageProvider = (changes: Partial<ImageProviderConfig>): ImageProviderConfig => ({
  id: 'mine',
  name: 'Mine',
  providerId: '',
  baseURL: '',
  apiKey: 'key',
  defaultModel: '',
  providerType: 'openai-compatible',
  active: true,
  ...changes,
});

const searchProvider = (changes: Partial<SearchProviderConfig>): SearchProviderConfig => ({
  id: 'mine',
  name: 'Mine',
  providerType: 'custom',
  baseURL: '',
  apiKey: 'key',
  enabled: true,
  isDefault: false,
  ...changes,
});

/**
 * The default id is fixed, so the mark for the default picture provider appears just when a test
 * uses the id openrouter-image.
 */
const setUp = (images: ImageProviderConfig[], searches: SearchProviderConfig[]) => {
  setImageGenConfig({ providers: images, defaultProviderId: 'openrouter-image', outputSubdir: 'images' });
  setSearchConfig({ providers: searches, defaultProviderId: '' });
};

beforeEach(() => {
  setConfig('language', 'zh');
  setUp([], []);
});

/**
 * Gives undefined for a section that turned out empty, because build drops those from the list.
 */
const textOf = (id: string) =>
  buildStaticSystemPrompt().sections.find((section) => section.id === id)?.content;

test('the whole prompt, with a provider for pictures and one for searches', async () => {
  setUp(
    [imageProvider({ id: 'openrouter-image', name: 'OpenRouter' })],
    [searchProvider({ id: 'bocha', name: 'Bocha', providerType: 'bocha', isDefault: true })],
  );
  const { content, sections } = buildStaticSystemPrompt();
  // Platform and shell differ between computers, so their lines are cut down to the heading before
  // the comparison with the snapshot.
  const everywhere = content.replace(describeEnvironment(process.platform, 'bash'), '# Environment');
  await expect(`${everywhere}\n`).toMatchFileSnapshot('system-prompt.snapshot.md');
  expect(buildSystemPrompt()).toEqual({ content, sections }); // without the sections for each turn
});

test('in an English window the agent stays in English when the program writes to it in Chinese', () => {
  // The match is anchored at the end: in a Chinese window nothing may follow the default text.
  expect(textOf('language')).toMatch(/切换为该语言回复。$/);
  setConfig('language', 'en');
  expect(textOf('language')).toContain(
    '切换为该语言回复。\nThe user reads English. So the default is English',
  );
});

test('a text of the person replaces the default as it stands, and an empty one removes the section', () => {
  // Three cases in one: a replacement, an empty text that removes its section, and a text for a
  // generated section, which does not use it.
  const customization = { identity: 'You are a gardener.', language: '', environment: 'ignored' };
  const { content, sections } = buildStaticSystemPrompt(customization);
  expect(content.startsWith('You are a gardener.\n\n# Output Style\n')).toBe(true);
  // A star marks a custom text. The environment gets one although its text is ignored, because
  // isCustom looks at what was passed in and not at what was used.
  expect(sections.map(({ id, isCustom }) => (isCustom ? `${id}*` : id))).toEqual([
    'identity*',
    'output-style',
    'principles',
    'memory-pinned',
    'search',
    'environment*',
  ]);
  expect(content).not.toContain('ignored');
  expect(content).not.toContain('# Language');
});

test('pictures are offered through providers that can make them', () => {
  saveProviders([
    { id: 'on', name: 'On', baseURL: '', apiKey: 'key', enabled: true, createdAt: 0 },
    { id: 'off', name: 'Off', baseURL: '', apiKey: 'key', enabled: false, createdAt: 0 },
  ]);
  // Has a key and is active itself, but the provider it is linked to is disabled, and that
  // decides.
  const linkedOff = imageProvider({ id: 'linked-off', providerId: 'off' });
  setUp([linkedOff, imageProvider({ id: 'no-key', apiKey: '' })], []);
  expect(textOf('image-gen')).toBeUndefined();

  // The reverse case: no key and not active, yet offered, because the linked provider is enabled
  // and has a key.
  setUp([linkedOff, imageProvider({ id: 'linked', providerId: 'on', apiKey: '', active: false })], []);
  expect(textOf('image-gen')).toContain('## Configured Providers\n- `linked`: Mine\n\n## Usage');
});

// The skill is found by provider type first and then by id: company has the type bocha, while jina
// is known by its id. The id constructor must find nothing, which a lookup in a plain object would
// get wrong through its inherited property.
test('searches name the skill that knows the endpoint', () => {
  setUp(
    [],
    [
      searchProvider({ id: 'off', enabled: false, isDefault: true }),
      searchProvider({ id: 'company', providerType: 'bocha' }),
      searchProvider({ id: 'jina' }),
      searchProvider({ id: 'constructor' }),
    ],
  );
  const text = textOf('search');
  expect(text).toContain(
    [
      '## Configured Search Providers',
      '- `company`: Mine — MUST load Skill: `load_skill({ skillId: "bocha-search" })`',
      '- `jina`: Mine — MUST load Skill: `load_skill({ skillId: "jina-reader" })`',
      '- `constructor`: Mine\n\n',
    ].join('\n'),
  );
  // The provider marked as default is disabled, so the example call uses the first enabled one.
  expect(text).toContain('provider: "company"');
});

test('the prompt names no tool that is switched off', () => {
  setUp([imageProvider({})], [searchProvider({})]);
  setConfig('disabledBuiltinTools', ['fetch_url', 'generate_image']);
  // A provider for pictures is ready here, so it is the switched-off tool that removes the
  // section.
  expect(textOf('image-gen')).toBeUndefined();
  expect(textOf('search')).toContain('`web_search`');
  expect(textOf('search')).not.toMatch(/fetch|URL to be read|smart reader/i);
  setConfig('disabledBuiltinTools', ['web_search']);
  // Without searches the section shrinks to the guide for fetching, although a search provider is
  // still enabled.
  expect(textOf('search')).toMatch(/^# URL Fetch/);
  setConfig('disabledBuiltinTools', ['web_search', 'fetch_url']);
  expect(textOf('search')).toBeUndefined();
  // The reset before each test leaves this list alone, so it is emptied here for the tests that
  // follow.
  setConfig('disabledBuiltinTools', []);
});

test('the editor lists every section and the defaults of those it may change', () => {
  // The order is that of the prompt, with the two sections for each turn at the end. Placeholders
  // are listed too, though they never add text.
  expect(getSectionMeta().map(({ id, editMode, cacheable }) => `${id} ${editMode} ${cacheable}`)).toEqual([
    'identity editable true',
    'output-style editable true',
    'principles editable true',
    'language editable true',
    'memory-pinned fixed true',
    'tools-guide auto false',
    'image-gen auto false',
    'search auto false',
    'environment auto false',
    'time fixed true',
    'session-guidance auto false',
  ]);
  expect(Object.keys(getDefaultCustomization())).toEqual([
    'identity',
    'output-style',
    'principles',
    'language',
  ]);
});
