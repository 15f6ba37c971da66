import { Check, Play, Save, Volume2 } from 'lucide-react';

import { useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { Spinner } from '../../ui/EmptyState';
import { Select } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { SETTINGS_TEXT } from '../settings-text';
import { SPEECH_LABELS } from '../texts/speech';
import { providerOptions } from './speech-providers';
import { SpeechProviderForm } from './SpeechProviderForm';
import { useSpeechProvider } from './useSpeechProvider';

export function TTSSettingsPanel() {
  const text = useText(SETTINGS_TEXT);
  const { settings, provider, isLoading, action, notice, error, choose, change, run } = useSpeechProvider();
  const options = settings ? providerOptions(settings) : [];

  return (
    <Section title={text.ttsTitle} icon={<Volume2 />} description={text.ttsDesc}>
      {isLoading && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner />
          {SPEECH_LABELS.loading}
        </p>
      )}
      {settings && (
        <FormRow
          label={SPEECH_LABELS.provider}
          description={options.find(({ id }) => id === provider?.id)?.description}
        >
          <Select value={provider?.id ?? ''} onChange={({ target }) => choose(target.value)}>
            {!provider && <option value="" />}
            {options.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </FormRow>
      )}
      {provider && (
        <>
          <div className="rounded-md border bg-popover px-3.5 py-3">
            <div className="flex items-center justify-between gap-3 text-sm font-medium">
              {provider.name}
              {provider.id === settings?.activeProvider && (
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
          <SpeechProviderForm provider={provider} onChange={change} text={text} />
        </>
      )}
      {notice && <TestNote success message={notice} />}
      {error && <TestNote success={false} message={error} />}
      {provider && (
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
      )}
    </Section>
  );
}
