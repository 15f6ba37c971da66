/*
 * Tells the model how to search the web and fetch pages, depending on which of the two tools are
 * switched on. With an enabled provider it gets the full guide, which names the skill to load
 * before a search; without one it gets the short guide for fetching, or nothing. Settings are read
 * at each build, and the texts about fetching are woven into the search guide only if that tool is
 * available.
 */
import type { SearchConfig, SearchProviderConfig } from '../../../shared/types/settings';
import { getDisabledBuiltinTools, getSearchConfig } from '../../settings/config-store';
import { builtSection } from '../section';

/** The preset skill that knows a provider's endpoints, by the type of the provider or its id. */
export const SEARCH_PROVIDER_SKILLS = new Map([
  ['bocha', 'bocha-search'],
  ['metaso', 'metaso-search'],
  ['exa', 'exa-search'],
  ['brave', 'brave-search'],
  ['jina', 'jina-reader'],
]);

export const searchSection = builtSection(
  { id: 'search', title: 'Web Search', editMode: 'auto', cacheable: false },
  () => describeSearch(getSearchConfig(), getDisabledBuiltinTools()),
);

function describeSearch({ providers }: SearchConfig, switchedOff: readonly string[]): string {
  const canFetch = !switchedOff.includes('fetch_url');
  // A switched-off search tool counts as having no providers, so both cases take the same way to
  // the guide for fetching.
  const enabled = switchedOff.includes('web_search') ? [] : providers.filter((provider) => provider.enabled);
  // The default is sought among the enabled ones, so a disabled default gives way to the first
  // enabled provider. With no provider enabled this is undefined.
  const chosen = enabled.find(({ isDefault }) => isDefault) ?? enabled[0];
  if (chosen) return searchGuide(enabled, chosen, canFetch);
  return canFetch ? FETCH_GUIDE : '';
}

const FETCH_GUIDE = `# URL Fetch

## Available Tools
- \`fetch_url\`: fetches any URL and extracts its content as Markdown. Works out of the box with the built-in page extraction; no provider is needed

## Usage
- To fetch a page, just call \`fetch_url({ url: "https://..." })\`. No setup is needed

## When to Use
- The user shares a URL and wants its content read
- You need information from a specific web page`;

/**
 * Begins with a line break because it is appended directly to a heading. When it is left out, the
 * list still starts on the next line, without a gap.
 */
const FETCH_TOOL = `
- \`fetch_url\`: fetches any URL and extracts its content as Markdown. Works out of the box with the built-in page extraction; no provider and no skill are needed
  - For enhanced extraction (e.g. the Jina smart reader), load the provider's skill and pass the \`request\` parameter`;

const FETCH_USAGE = `
- Fetch a page: \`fetch_url({ url: "https://..." })\`. No setup is needed`;

function searchGuide(
  enabled: SearchProviderConfig[],
  chosen: SearchProviderConfig,
  canFetch: boolean,
): string {
  // Every mention of fetching in this guide has to go through here, or the model would read of a
  // tool it does not have.
  const ifFetch = (text: string) => (canFetch ? text : '');
  return `# Web Search${ifFetch(' & URL Fetch')}

## Available Tools${ifFetch(FETCH_TOOL)}
- \`web_search\`: a generic HTTP proxy for web search. It requires a provider skill, which you must load before you use the tool

## ⚠️ MANDATORY for web_search: Load Skill First
\`web_search\` is only a shell: it does not know any API endpoint. Before you search:
1. Load the provider's skill with \`load_skill\`
2. Read the skill to learn the endpoint URL, the method and the body format
3. Call \`web_search\` with the full \`request\` taken from the skill

## Configured Search Providers
${enabled.map(providerLine).join('\n')}

## Usage${ifFetch(FETCH_USAGE)}
- Search the web: first ${loadCall(chosen) ?? "load the provider's skill"}, then \`web_search({ query: "...", provider: "${chosen.id}", request: { url: "...", method: "...", body: { ... } } })\`

## When to Use
- Questions about recent events, news or current information
- Research on a topic
- Verifying facts or finding up-to-date data
- "What is" questions about something you are not certain of${ifFetch('\n- The user shares a URL to be read')}`;
}

/**
 * For the id company, the name Mine and the type bocha, the line names the skill bocha-search.
 * Where no skill is known, it ends after the name.
 */
function providerLine(provider: SearchProviderConfig): string {
  const { id, name, isDefault } = provider;
  const load = loadCall(provider);
  return `- \`${id}\`${isDefault ? ' (default)' : ''}: ${name}${load ? ` — MUST load Skill: ${load}` : ''}`;
}

/**
 * The type goes before the id: a provider of type bocha with the id jina gets bocha-search. The id
 * helps where the type has no entry, such as custom.
 */
export const searchSkillOf = ({ providerType, id }: SearchProviderConfig): string | undefined =>
  SEARCH_PROVIDER_SKILLS.get(providerType) ?? SEARCH_PROVIDER_SKILLS.get(id);

/**
 * Undefined when no skill is known. The list then leaves the note out, and the usage line speaks
 * of the provider's skill in general words.
 */
function loadCall(provider: SearchProviderConfig): string | undefined {
  const skill = searchSkillOf(provider);
  return skill && `\`load_skill({ skillId: "${skill}" })\``;
}
