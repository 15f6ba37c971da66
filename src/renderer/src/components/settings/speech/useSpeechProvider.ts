import { useEffect, useState } from 'react';

import type { TTSProviderRuntime, TTSProviderSettings } from '../../../../../shared/types/speech';
import { useDraft } from '../../../hooks/useDraft';
import { SPEECH_LABELS } from '../texts/speech';
import { firstChoice, providerToEdit, toSave } from './speech-providers';

const NOTHING_TYPED = {};

const reasonOr = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback;

/** The speech providers, and the one that is edited. */
export function useSpeechProvider() {
  const [settings, setSettings] = useState<TTSProviderSettings>();
  const [chosenId, choose] = useState<string>();
  const [isLoading, setIsLoading] = useState(true);
  const [action, setAction] = useState<'save' | 'test'>();
  const [notice, setNotice] = useState('');
  const [error, setError] = useState('');

  const id = chosenId ?? (settings && firstChoice(settings));
  const stored = settings && providerToEdit(settings, id);
  const draft = useDraft<Partial<TTSProviderRuntime>>(`speech-provider:${id}`, NOTHING_TYPED, {
    ofVault: true,
    secrets: ['auth_values'],
  });
  /** A stored default voice that is empty means none, while an emptied field has to stay empty. */
  const withTyped = (typed: Partial<TTSProviderRuntime>): TTSProviderRuntime | undefined =>
    stored && { ...stored, defaultVoice: stored.defaultVoice || undefined, ...typed };
  const provider = withTyped(draft.value);

  useEffect(() => {
    window.api
      .ttsGetProviderSettings()
      .then(setSettings, (cause) => setError(reasonOr(cause, SPEECH_LABELS.loadFailed)))
      .finally(() => setIsLoading(false));
  }, []);

  /** Saves the provider and makes it the active one. What was typed since then stays. */
  const store = (own: TTSProviderRuntime) =>
    draft.save(async (typed) => {
      await window.api.ttsSaveProvider(toSave(withTyped(typed) ?? own));
      setSettings(await window.api.ttsGetProviderSettings());
      choose(own.id);
    });
  const test = async (own: TTSProviderRuntime) => {
    const { success, fileName, error: problem } = await window.api.ttsTestProvider(own.id);
    if (!success) throw new Error(problem);
    return SPEECH_LABELS.tested + (fileName ?? SPEECH_LABELS.audioMade);
  };
  const run = async (next: 'save' | 'test') => {
    if (!provider || action) return;
    setAction(next);
    setNotice('');
    setError('');
    try {
      await store(provider);
      setNotice(next === 'test' ? await test(provider) : SPEECH_LABELS.saved);
    } catch (cause) {
      setError(reasonOr(cause, next === 'test' ? SPEECH_LABELS.testFailed : SPEECH_LABELS.saveFailed));
    }
    setAction(undefined);
  };

  return {
    settings,
    provider,
    isLoading,
    action,
    notice,
    error,
    choose,
    change: (part: Partial<TTSProviderRuntime>) => draft.change((latest) => ({ ...latest, ...part })),
    run,
  };
}
