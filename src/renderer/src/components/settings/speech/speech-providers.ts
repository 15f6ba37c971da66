import { sayPreset } from '../../../../../shared/preset-words';
import type { Language } from '../../../../../shared/types/settings';
import type { TTSProviderRuntime, TTSProviderSettings } from '../../../../../shared/types/speech';
import { SPEECH_TEXT } from '../texts/speech';

interface ProviderOption {
  id: string;
  name: string;
  description: string;
}

/** The saved providers, then the presets that are not among them. */
export function providerOptions(
  { providers, presets, activeProvider }: TTSProviderSettings,
  language: Language,
): ProviderOption[] {
  const { ttsActive, ttsConfigured, ttsUnfinished } = SPEECH_TEXT[language];
  const stateOf = (provider: TTSProviderRuntime) => {
    if (!isComplete(provider)) return ttsUnfinished;
    return provider.id === activeProvider ? ttsActive : ttsConfigured;
  };
  const saved = providers.map((provider) => ({
    id: provider.id,
    name: provider.name,
    description: stateOf(provider),
  }));
  const others = presets.filter((preset) => !providers.some(({ id }) => id === preset.id));
  return [...saved, ...others].map(({ id, name, description }) => ({
    id,
    name: sayPreset(name, language),
    description: sayPreset(description, language),
  }));
}

/** The provider to edit: a saved one, or a preset with the defaults of its variables. */
export function providerToEdit(
  { providers, presets }: TTSProviderSettings,
  id: string | undefined,
): TTSProviderRuntime | undefined {
  const saved = providers.find((provider) => provider.id === id);
  if (saved) return saved;
  const preset = presets.find((one) => one.id === id)?.provider;
  if (!preset) return undefined;
  const values = Object.entries(preset.auth_vars).map(([name, variable]) => [name, variable.default ?? '']);
  return { ...preset, auth_values: Object.fromEntries(values) };
}

/** The one that a person sees first. */
export const firstChoice = ({ activeProvider, providers, presets }: TTSProviderSettings) =>
  activeProvider ?? providers[0]?.id ?? presets[0]?.id;

/** The voice with which the provider speaks, as the speech service chooses it. An emptied field stays empty. */
export const currentVoice = ({ defaultVoice, test, voices }: TTSProviderRuntime): string =>
  defaultVoice ?? (test?.voice || voices[0]?.id || '');

/** Whether each variable has a value that a request needs: without it the provider is not in use. */
export const isComplete = ({ auth_vars, auth_values }: TTSProviderRuntime): boolean =>
  Object.entries(auth_vars).every(([name, { required }]) => !required || auth_values[name]?.trim());

/** The provider as it is saved: a pasted key or address often ends with a blank. */
export const toSave = (provider: TTSProviderRuntime, active: boolean): TTSProviderRuntime => ({
  ...provider,
  active,
  auth_values: Object.fromEntries(
    Object.entries(provider.auth_values).map(([name, value]) => [name, value.trim()]),
  ),
});
