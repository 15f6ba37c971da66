/*
 * Checks how an agent type is looked up, which tools a definition leaves and whose model wins. The
 * tests call the registry's functions directly, without running an agent.
 */
import { expect, test } from 'vitest';

import {
  DEFAULT_AGENT,
  filterTools,
  getAgentDefinition,
  JUDGE_AGENT,
  RESEARCH_AGENT,
  resolveModelName,
  type AgentDefinition,
} from './registry';

// The lookup compares exactly, so "Research" with a capital gets the general agent.
test.each([
  ['research', RESEARCH_AGENT],
  ['goal-judge', JUDGE_AGENT],
  ['general-purpose', DEFAULT_AGENT],
  ['Research', DEFAULT_AGENT],
  ['', DEFAULT_AGENT],
])('the type %j', (agentType, definition) => expect(getAgentDefinition(agentType)).toBe(definition));

// In the third case the tool is both allowed and denied, and the denial wins. An empty allowlist
// leaves nothing, whereas a missing one allows all.
test.each<[Pick<AgentDefinition, 'tools' | 'disallowedTools'>, string]>([
  [RESEARCH_AGENT, 'list_files ask_user'],
  [DEFAULT_AGENT, 'list_files write_file bash text_to_speech ask_user'],
  [{ tools: ['bash', 'ask_user'], disallowedTools: ['bash'] }, 'ask_user'],
  [{ tools: [] }, ''],
])('the tools left by %j are %j', (definition, left) => {
  const names = ['list_files', 'write_file', 'bash', 'text_to_speech', 'ask_user'];
  const tools = filterTools(
    names.map((name) => ({ name })),
    definition,
  );
  expect(tools.map(({ name }) => name).join(' ')).toBe(left);
});

test('a model of its own goes before that of the caller', () => {
  expect(resolveModelName({ modelId: 'theirs' }, { model: 'own' })).toBe('own');
  expect(resolveModelName({ modelId: 'theirs' }, {})).toBe('theirs');
});
