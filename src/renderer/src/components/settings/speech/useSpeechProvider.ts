import { useCallback, useEffect, useState } from 'react';

import type { TTSProviderRuntime, TTSProviderSettings } from '../../../../../shared/types/speech';
import { SPEECH_LABELS } from '../texts/speech';
import { firstChoice, providerToEdit, toSave } from './speech-providers';

const reasonOr = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback;

/** The speech providers, and the one that is edited. */
export function useSpeechProvider() {
  const [settings, setSettings] = useState<TTSProviderSettings>();
  const [provider, setProvider] = useState<TTSProviderRuntime>();
  const [isLoading, setIsLoading] = useState(true);
  const [action, setAction] = useState<'save' | 'test'>();
  const [notice, setNotice] = useState('');
  const [error, setError] = useState('');

  /** An empty default voice means none, while an emptied field has to stay empty. */
  const edit = useCallback((next: TTSProviderRuntime | undefined) => {
    setProvider(next && { ...next, defaultVoice: next.defaultVoice || undefined });
  }, []);

  useEffect(() => {
    const load = async () => {
      try {
        const loaded = await window.api.ttsGetProviderSettings();
        setSettings(loaded);
        edit(providerToEdit(loaded, firstChoice(loaded)));
      } catch (cause) {
        setError(reasonOr(cause, SPEECH_LABELS.loadFailed));
      }
      setIsLoading(false);
    };
    void load();
  }, [edit]);

  /** Saves the provider and makes it the active one. What was typed since then stays. */
  const store = async (sent: TTSProviderRuntime) => {
    const saved = await window.api.ttsSaveProvider(toSave(sent));
    setSettings(await window.api.ttsGetProviderSettings());
    setProvider((now) => (now === sent ? { ...saved, defaultVoice: saved.defaultVoice || undefined } : now));
  };
  const test = async (id: string) => {
    const { success, fileName, error: problem } = await window.api.ttsTestProvider(id);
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
      setNotice(next === 'test' ? await test(provider.id) : SPEECH_LABELS.saved);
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
    choose: (id: string) => settings && edit(providerToEdit(settings, id)),
    change: (part: Partial<TTSProviderRuntime>) => setProvider((now) => now && { ...now, ...part }),
    run,
  };
}
