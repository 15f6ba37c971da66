/*
 * Checks how the toolbar's two pickers group their entries. The first test runs models and
 * providers through groupModels and compares provider name, preset id and model ids per group. The
 * second runs a small catalog through groupTools with several queries and flattens the groups into
 * one string, so that order, labels and members are compared together.
 */
import { expect, test } from 'vitest';

import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { ModelConfig, ProviderConfig } from '../../../../../../shared/types/settings';
import { groupModels } from './group-models';
import { groupTools } from './group-tools';

test('models stand by provider, the domestic ones first', () => {
  const provider = (id: string, baseURL: string): ProviderConfig => ({
    id,
    baseURL,
    name: id,
    apiKey: '',
    enabled: true,
    createdAt: 0,
  });
  const model = (id: string, providerId: string): ModelConfig => ({
    id,
    providerId,
    modelId: id,
    name: id,
    role: 'primary',
    isDefault: false,
  });
  const models = [model('1', 'own'), model('2', 'gone'), model('3', 'deep'), model('4', 'own')];
  const providers = [provider('own', 'http://127.0.0.1/v1'), provider('deep', 'https://api.deepseek.com/v1')];

  const groups = groupModels(models, providers).map((group) => [
    group.provider?.name,
    group.presetId,
    group.models.map(({ id }) => id).join(),
  ]);
  // "deep" overtakes "own" because its preset's region is "cn"; "own" and "gone" keep the order of
  // their first models. Models 1 and 4 share a group although others stand between them.
  expect(groups).toEqual([
    ['deep', 'deepseek', '3'],
    ['own', '', '1,4'],
    [undefined, '', '2'],
  ]);
});

test.each([
  ['', '知识库: a | 网络: web_search'],
  ['   ', '知识库: a | 网络: web_search'],
  ['知识', '知识库: a'],
  ['WEB', '网络: web_search'],
  [' web', ''], // a blank before a word counts
])('%j finds the tools %j', (query, found) => {
  const tool = (name: string, category: string) =>
    ({ name, category, label: name, description: '', isAvailable: true }) as ToolCatalogEntry;
  // The web tool comes first here but last in the results, since TOOL_CATEGORIES sets the order.
  // It has no "other", so "strange" never shows up.
  const catalog = [tool('web_search', 'web'), tool('a', 'vault'), tool('strange', 'other')];
  const groups = groupTools(catalog, query, 'zh').map(
    ({ label, items }) => `${label}: ${items.map(({ name }) => name).join()}`,
  );
  expect(groups.join(' | ')).toBe(found);
});
