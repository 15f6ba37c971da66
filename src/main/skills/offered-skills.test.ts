/*
 * Installs the real preset skills, then checks which of them listOfferedSkills returns and with
 * what description. The steps of the test build on each other: skill files are edited and one
 * skill is switched off first, then language and search settings change, and the list is read anew
 * for each expectation.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { getSearchConfig, setConfig, setSearchConfig } from '../settings/config-store';
import { listOfferedSkills } from './offered-skills';
import { syncPresetSkills } from './preset-skill-service';
import { setSkillMeta } from './skill-meta-store';
import { getUserSkillsDir } from './skill-paths';

test('preset skills are offered in one language and once their service is set up, own ones as they are', async () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  await syncPresetSkills(vault, { sourceDir: join(import.meta.dirname, '../../../resources/preset-skills') });
  const describe = (name: string, change: (text: string) => string) => {
    const file = join(getUserSkillsDir(), name, 'SKILL.md');
    writeFileSync(file, change(readFileSync(file, 'utf8')));
  };
  // A description that sayDescription gives back unchanged keeps a preset skill in the list, even
  // while its service is idle.
  describe('brave-search', (text) => text.replace(/^description: .*/m, 'description: 我自己的搜索。'));
  mkdirSync(join(getUserSkillsDir(), 'tea'));
  // Without isPreset the description is passed on whole, in both languages.
  writeFileSync(join(getUserSkillsDir(), 'tea/SKILL.md'), '---\ndescription: 煮茶。Make tea\n---\n');
  setSkillMeta('pptx', { enabled: false });
  const offered = async () =>
    Object.fromEntries((await listOfferedSkills(vault)).map(({ name, description }) => [name, description]));

  setConfig('language', 'en');
  expect(await offered()).toMatchObject({
    'quick-capture': 'Use to capture ideas, meeting notes and links into the inbox.',
    'brave-search': '我自己的搜索。',
    tea: '煮茶。Make tea',
  });
  expect(await offered()).not.toHaveProperty('pptx');
  // An idle skill that slipped through would show here: nano-banana-pro matches /banana/,
  // doubao-open-tts matches /tts$/.
  const services = [/-search$/, /image/, /banana/, /tts$/, /jina/];
  const ofServices = async () =>
    Object.keys(await offered()).filter((name) => services.some((service) => service.test(name)));
  expect(await ofServices()).toEqual(['brave-search', 'web-search']);

  const bocha = { id: 'mine', name: 'Mine', providerType: 'bocha' as const, baseURL: '', apiKey: 'key' };
  // Being enabled is enough for findIdleSkills, which does not look at isDefault.
  setSearchConfig({ ...getSearchConfig(), providers: [{ ...bocha, enabled: true, isDefault: false }] });
  setConfig('language', 'zh');
  expect(await ofServices()).toEqual(['bocha-search', 'brave-search', 'web-search']);
  expect(await offered()).toMatchObject({ 'bocha-search': '搜索服务「博查」的接口说明，擅长中文网页。' });
});
