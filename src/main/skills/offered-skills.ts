import { isImageProviderReady } from '../../shared/image-provider-links';
import { sayDescription } from '../../shared/preset-words';
import {
  getConfig,
  getDisabledBuiltinTools,
  getImageGenConfig,
  getProviders,
  getSearchConfig,
} from '../settings/config-store';
import { IMAGE_PROVIDER_SKILLS } from '../system-prompt/sections/image-gen';
import { SEARCH_PROVIDER_SKILLS, searchSkillOf } from '../system-prompt/sections/search';
import { readActiveProvider } from '../tts/provider-config';
import { listSkills } from './skill-service';

/** Preset skills that help with any service for images, and the one for speech. */
const IMAGE_SKILLS = ['gpt-image-2', 'nano-banana-2', 'nano-banana-pro'];
const SPEECH_SKILL = 'doubao-open-tts';

/**
 * The enabled skills for the system prompt, which every question pays for: preset skills have their description in the
 * window's language alone, and are left out while their service is not set up. Descriptions that a person has written stay.
 */
export async function listOfferedSkills(vaultPath: string): Promise<{ name: string; description: string }[]> {
  const idle = await findIdleSkills();
  const language = getConfig('language') === 'zh' ? 'zh' : 'en';
  return listSkills(vaultPath)
    .filter(({ enabled }) => enabled !== false)
    .flatMap(({ name, description, isPreset }) => {
      const said = isPreset ? sayDescription(description, language) : description;
      return said !== description && idle.has(name) ? [] : [{ name, description: said }];
    });
}

/** The preset skills whose service is not set up, or whose tool is switched off. */
async function findIdleSkills(): Promise<Set<string>> {
  const isOn = (tool: string) => !getDisabledBuiltinTools().includes(tool);
  const searches = getSearchConfig().providers.filter(({ enabled }) => enabled && isOn('web_search'));
  const images = getImageGenConfig().providers.filter(
    (provider) => isImageProviderReady(provider, getProviders()) && isOn('generate_image'),
  );
  const inUse = [
    ...searches.map(searchSkillOf),
    ...images.map(({ id }) => IMAGE_PROVIDER_SKILLS.get(id)),
    ...(images.length > 0 ? IMAGE_SKILLS : []),
    ...(isOn('text_to_speech') && (await readActiveProvider()) ? [SPEECH_SKILL] : []),
  ];
  const all = [
    ...SEARCH_PROVIDER_SKILLS.values(),
    ...IMAGE_PROVIDER_SKILLS.values(),
    ...IMAGE_SKILLS,
    SPEECH_SKILL,
  ];
  return new Set(all.filter((skill) => !inUse.includes(skill)));
}
