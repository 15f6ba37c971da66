import { Check, Play, Save, Volume2 } from 'lucide-react';
import { useEffect, useState } from 'react';

import type { TTSProviderRuntime, TTSProviderSettings } from '../../../../../shared/types/speech';
import { useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { Spinner } from '../../ui/EmptyState';
import { Select } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { SETTINGS_TEXT } from '../settings-text';
import { SPEECH_LABELS } from '../texts/speech';
import { firstChoice, providerOptions, providerToEdit } from './speech-providers';
import { SpeechProviderForm } from './SpeechProviderForm';
import { reasonOr, useSpeechProvider } from './useSpeechProvider';

export function TTSSettingsPanel() {
  const text = useText(SETTINGS_TEXT);
  const [settings, setSettings] = useState<TTSProviderSettings>();
  const [chosenId, choose] = useState<string>();
  const [error, setError] = useState('');
  const id = chosenId ?? (settings && firstChoice(settings));
  const provider = settings && providerToEdit(settings, id);
  const options = settings ? providerOptions(settings) : [];

  useEffect(() => {
    window.api
      .ttsGetProviderSettings()
      .then(setSettings, (cause) => setError(reasonOr(cause, SPEECH_LABELS.loadFailed)));
  }, []);
  const reload = async () => {
    setSettings(await window.api.ttsGetProviderSettings());
    choose(id);
  };

  return (
    <Section title={text.ttsTitle} icon={<Volume2 />} description={text.ttsDesc}>
      {!settings && !error && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner />
          {SPEECH_LABELS.loading}
        </p>
      )}
      {settings && (
        <FormRow
          label={SPEECH_LABELS.provider}
          description={options.find((option) => option.id === provider?.id)?.description}
        >
          <Select value={provider?.id ?? ''} onChange={({ target }) => choose(target.value)}>
            {!provider && <option value="" />}
            {options.map((option) => (
              <option key={option.id} value={option.id}>
                {option.name}
              </option>
            ))}
          </Select>
        </FormRow>
      )}
      {error && <TestNote success={false} message={error} />}
      {provider && (
        <SpeechProvider
          key={provider.id}
          base={provider}
          isSaved={settings.providers.includes(provider)}
          isActive={provider.id === settings.activeProvider}
          onSaved={reload}
        />
      )}
    </Section>
  );
}

interface SpeechProviderProps {
  /** As it is stored, or a preset. */
  base: TTSProviderRuntime;
  isSaved: boolean;
  isActive: boolean;
  onSaved: () => Promise<void>;
}

function SpeechProvider({ base, isSaved, isActive, onSaved }: SpeechProviderProps) {
  const { provider, change, action, notice, error, run } = useSpeechProvider(base, isSaved, onSaved);
  return (
    <>
      <div className="rounded-md border bg-popover px-3.5 py-3">
        <div className="flex items-center justify-between gap-3 text-sm font-medium">
          {provider.name}
          {isActive && (
            <span className="flex items-center gap-1 text-xs text-success">
              <Check className="size-3.5" aria-hidden />
              {SPEECH_LABELS.enabled}
            </span>
          )}
        </div>
        <p className="mt-1 font-mono text-xs wrap-anywhere text-muted-foreground">
          {provider.request.method} {provider.request.url}
        </p>
      </div>
      <SpeechProviderForm
        provider={provider}
        stored={isSaved ? base : undefined}
        onChange={change}
        text={useText(SETTINGS_TEXT)}
      />
      {notice && <TestNote success message={notice} />}
      {error && <TestNote success={false} message={error} />}
      <div className="flex flex-wrap gap-2">
        <Button busy={action === 'save'} disabled={action !== undefined} onClick={() => void run('save')}>
          {action !== 'save' && <Save />}
          {SPEECH_LABELS.save}
        </Button>
        <Button
          variant="outline"
          busy={action === 'test'}
          disabled={action !== undefined}
          onClick={() => void run('test')}
        >
          {action !== 'test' && <Play />}
          {SPEECH_LABELS.test}
        </Button>
      </div>
    </>
  );
}
