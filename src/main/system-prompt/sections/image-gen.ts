/*
 * Tells the model which picture providers it can use and how to call generate_image. The list
 * comes from the settings at each build: links to the model providers are resolved first, then
 * unusable entries are dropped and the rest become lines of the guide. When the tool is switched
 * off or no provider is left, the text is empty and the prompt has no such section.
 */
import { resolveLinkedProvider } from '../../../shared/image-provider-links';
import type { ImageGenConfig, ProviderConfig } from '../../../shared/types/settings';
import { getDisabledBuiltinTools, getImageGenConfig, getProviders } from '../../settings/config-store';
import { builtSection } from '../section';

/** The preset skill that teaches the model what a provider can do. */
export const IMAGE_PROVIDER_SKILLS = new Map([
  ['openai-gpt-image', 'openai-image'],
  ['openrouter-image', 'openai-image'],
  ['volcengine-seedream', 'seedream-image'],
  ['siliconflow-flux', 'siliconflow-image'],
  ['google-nano-banana', 'nano-banana-image'],
]);

/**
 * The tool is checked before the providers, so that the model is not told of a tool it cannot
 * call.
 */
export const imageGenSection = builtSection(
  { id: 'image-gen', title: 'Image Generation', editMode: 'auto', cacheable: false },
  () =>
    getDisabledBuiltinTools().includes('generate_image')
      ? ''
      : describeImageGeneration(getImageGenConfig(), getProviders()),
);

function describeImageGeneration(
  { providers, defaultProviderId }: ImageGenConfig,
  llmProviders: ProviderConfig[],
): string {
  // Links must be resolved before the filter, because a linked provider takes its key and its
  // state from elsewhere: one with an empty key and active set to false can still pass.
  const lines = providers
    .map((provider) => resolveLinkedProvider(provider, llmProviders))
    .filter(({ active, apiKey }) => active && apiKey)
    .map(({ id, name }) => {
      // Looked up by id, so a provider with an id of the person's own gets no skill. The id mine
      // gives "- `mine`: Mine", while openrouter-image as the default gives "- `openrouter-image`
      // (default): OpenRouter — Skill: `openai-image`".
      const skill = IMAGE_PROVIDER_SKILLS.get(id);
      const mark = id === defaultProviderId ? ' (default)' : '';
      return `- \`${id}\`${mark}: ${name}${skill ? ` — Skill: \`${skill}\`` : ''}`;
    });
  return lines.length > 0 ? guide(lines.join('\n')) : '';
}

const guide = (providers: string) => `# Image Generation

You can generate images from text descriptions with the \`generate_image\` tool.

## Configured Providers
${providers}

## Usage
- Before you first use a provider in a conversation, load its skill: \`load_skill({ skillId: "<skill>" })\`
- \`generate_image({ prompt: "..." })\` uses the default provider and the default size (1024x1024)
- For a custom size: \`generate_image({ prompt: "...", width: 1536, height: 1024 })\`
- For higher quality use the value of \`quality\` that the provider's skill names
- Be specific in prompts: subject, style, composition, lighting, colors
- If generation fails, read the error first: a size or quality that the model does not take is yours to correct. For anything else suggest that the user check the provider configuration in Settings

## Referencing Images in Messages
- Show every generated image in your answer: write the \`markdown\` of the tool result there
- To show a previously generated image again, use Markdown image syntax with the exact file path that the tool returned: \`![description](filePath)\`. The path already uses forward slashes: use it unchanged and never convert it to backslashes
- Reference an external image by its URL, and it renders inline: \`![description](https://example.com/image.png)\`
- **IMPORTANT: NEVER USE BACKSLASHES IN IMAGE PATHS INSIDE MARKDOWN. THEY ARE ESCAPE CHARACTERS AND CORRUPT THE PATH.**`;
