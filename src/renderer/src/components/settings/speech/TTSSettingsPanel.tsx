/*
 * Loads the speech settings, lets a person pick a provider and edits the picked one in a form
 * below. TTSSettingsPanel owns the loaded settings and the choice; SpeechProvider owns the draft
 * and the running action through useSpeechProvider. After a save or a passed test the inner part
 * calls onSaved, the settings are read again, and the new base and active id flow back down.
 * OutcomeNote turns the result of the last action into one message.
 */
import { Check, Play, Save, Volume2 } from 'lucide-react';
import { useEffect, useState } from 'react';

import { sayPreset } from '../../../../../shared/preset-words';
import type { TTSProviderRuntime, TTSProviderSettings } from '../../../../../shared/types/speech';
import { messageOf } from '../../../../../shared/values';
import { useLanguage, useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { Spinner } from '../../ui/EmptyState';
import { Select } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { SPEECH_TEXT } from '../texts/speech';
import { firstChoice, isComplete, providerOptions, providerToEdit } from './speech-providers';
import { SpeechProviderForm } from './SpeechProviderForm';
import { type SpeechOutcome, useSpeechProvider } from './useSpeechProvider';

export function TTSSettingsPanel() {
  const language = useLanguage();
  const text = SPEECH_TEXT[language];
  const [settings, setSettings] = useState<TTSProviderSettings>();
  const [chosenId, choose] = useState<string>();
  const [failure, setFailure] = useState<unknown>();
  // An explicit choice wins. Before that the active provider is shown, then the first saved one,
  // then the first preset: with nothing saved and one preset 'gateway', that is 'gateway'.
  const id = chosenId ?? (settings && firstChoice(settings));
  // Undefined while loading, and also when no saved provider or preset has this id; the list then
  // shows an empty option and no form.
  const provider = settings && providerToEdit(settings, id);
  const options = settings ? providerOptions(settings, language) : [];

  useEffect(() => {
    window.api.ttsGetProviderSettings().then(setSettings, setFailure);
  }, []);
  const reload = async () => {
    // Replaces the settings as a whole, so the states in the list, isSaved and activeId all come
    // from the same answer.
    setSettings(await window.api.ttsGetProviderSettings());
    choose(id);
  };

  // The key gives each provider a form of its own, so a draft never carries over to another id,
  // while a reload with the same id keeps what was typed. The includes check compares by identity:
  // providerToEdit returns a saved provider itself but builds a new object for a preset, which is
  // therefore not found.
  return (
    <Section title={text.ttsTitle} icon={<Volume2 />} description={text.ttsDesc}>
      {!settings && !failure && (
        <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner />
          {text.ttsLoading}
        </p>
      )}
      {settings && (
        <FormRow
          label={text.ttsProvider}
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
      {failure !== undefined && (
        <TestNote success={false} message={messageOf(failure) || text.ttsLoadFailed} />
      )}
      {provider && (
        <SpeechProvider
          key={provider.id}
          base={provider}
          isSaved={settings.providers.includes(provider)}
          activeId={settings.activeProvider}
          onSaved={reload}
        />
      )}
    </Section>
  );
}

interface SpeechProviderProps {
  /** As it is stored, or a preset. */
  base: TTSProviderRuntime;
  /**
   * When false, the values of base are only suggestions, and the form gets no stored provider to
   * compare with.
   */
  isSaved: boolean;
  /**
   * With null or the id of base, a save makes this provider the active one even if it is
   * incomplete; with another id it has to be complete or pass a test first.
   */
  activeId: string | null;
  /**
   * Awaited within the action, so the buttons stay disabled until the settings are read again, and
   * a rejection is shown as a failure of that action.
   */
  onSaved: () => Promise<void>;
}

function SpeechProvider({ base, isSaved, activeId, onSaved }: SpeechProviderProps) {
  const language = useLanguage();
  const text = SPEECH_TEXT[language];
  const { provider, change, action, outcome, run } = useSpeechProvider(base, isSaved, activeId, onSaved);
  // The enabled mark looks at base and not at the draft, so typing doesn't change it before a
  // save. Both buttons are disabled during either action, and only the one that was pressed shows
  // as busy. The promise of run can be dropped, since run catches what goes wrong and puts it into
  // outcome.
  return (
    <>
      <div className="rounded-md border bg-popover px-3.5 py-3">
        <div className="flex items-center justify-between gap-3 text-sm font-medium">
          {sayPreset(provider.name, language)}
          {base.id === activeId && isComplete(base) && (
            <span className="flex items-center gap-1 text-xs text-success">
              <Check className="size-3.5" aria-hidden />
              {text.ttsEnabled}
            </span>
          )}
        </div>
        <p className="mt-1 font-mono text-xs wrap-anywhere text-muted-foreground">
          {provider.request.method} {provider.request.url}
        </p>
      </div>
      <SpeechProviderForm provider={provider} stored={isSaved ? base : undefined} onChange={change} />
      {outcome && <OutcomeNote {...outcome} />}
      <div className="flex flex-wrap gap-2">
        <Button busy={action === 'save'} disabled={action !== undefined} onClick={() => void run('save')}>
          {action !== 'save' && <Save />}
          {text.ttsSave}
        </Button>
        <Button
          variant="outline"
          busy={action === 'test'}
          disabled={action !== undefined}
          onClick={() => void run('test')}
        >
          {action !== 'test' && <Play />}
          {text.ttsTest}
        </Button>
      </div>
    </>
  );
}

function OutcomeNote({ action, isIncomplete, fileName, failure }: SpeechOutcome) {
  const text = useText(SPEECH_TEXT);
  // Checked first, because a failed action carries no other result.
  if (failure !== undefined) {
    // An empty message falls back to the general text for the action.
    const message = messageOf(failure) || (action === 'test' ? text.ttsTestFailed : text.ttsSaveFailed);
    return <TestNote success={false} message={message} />;
  }
  // Only after a save: a test that passed counts as a success even if a required field is empty.
  if (action === 'save' && isIncomplete) return <TestNote success={false} message={text.ttsIncomplete} />;
  // A test names the audio file if there is one, and otherwise says in general words that audio
  // was made.
  return (
    <TestNote
      success
      message={action === 'test' ? text.ttsTested + (fileName ?? text.ttsAudioMade) : text.ttsSaved}
    />
  );
}
