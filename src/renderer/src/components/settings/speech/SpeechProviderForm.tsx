/*
 * Draws the fields of one speech provider from the variables that the provider itself declares,
 * followed by its voice and its output folder. It keeps no draft of its own: values come in
 * through provider, and each edit leaves as a partial change through onChange, to come back with
 * the next render. Next to the edited provider it receives the stored one, so that each text field
 * gets both values.
 */
import { Folder } from 'lucide-react';

import { sayPreset } from '../../../../../shared/preset-words';
import type { TTSProviderRuntime } from '../../../../../shared/types/speech';
import { useLanguage } from '../../../lib/language';
import { IconButton } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { SPEECH_TEXT } from '../texts/speech';
import { currentVoice } from './speech-providers';
import type { SpeechFields } from './useSpeechProvider';

interface SpeechProviderFormProps {
  provider: TTSProviderRuntime;
  /** Undefined for a preset that was never saved. */
  stored: TTSProviderRuntime | undefined;
  /**
   * Takes only the fields that changed. Since typedVoice wins over defaultVoice, choosing a listed
   * voice also has to reset typedVoice to undefined.
   */
  onChange: (part: Partial<SpeechFields>) => void;
}

/** The variables of a speech provider, its voice and where its audio is saved. */
export function SpeechProviderForm({ provider, stored, onChange }: SpeechProviderFormProps) {
  const language = useLanguage();
  const text = SPEECH_TEXT[language];
  // outputPath may be missing; the default '' keeps its input controlled from the first render.
  const { auth_vars, auth_values, voices, outputPath = '' } = provider;
  const voice = currentVoice(provider);
  // Decides between list and text field: 'alloy' among the voices is selected in the list, while
  // an id that isn't there shows up in the text field.
  const isListed = voices.some(({ id }) => id === voice);
  const chooseFolder = async () => {
    const folder = await window.api.selectFolder();
    // A selection without a folder changes nothing, so the earlier path stays.
    if (folder) onChange({ outputPath: folder });
  };

  // A variable is masked by its name: api_key matches the pattern and becomes a password field,
  // base_url stays plain text. Each edit hands over all auth_values with one entry replaced. For a
  // saved provider a missing value is passed as stored '', while a preset passes undefined, which
  // keeps "stored as empty" apart from "never stored".
  return (
    <>
      {Object.entries(auth_vars).map(([name, { label, required, default: usual }]) => (
        <FormRow
          key={name}
          label={
            <>
              {sayPreset(label, language)}
              {required && <span className="text-destructive"> *</span>}
            </>
          }
        >
          <Input
            type={/key|secret|token|password/i.test(name) ? 'password' : 'text'}
            autoComplete="off"
            spellCheck={false}
            placeholder={usual || sayPreset(label, language)}
            stored={stored && (stored.auth_values[name] ?? '')}
            value={auth_values[name] ?? ''}
            onChange={({ target }) => onChange({ auth_values: { ...auth_values, [name]: target.value } })}
          />
        </FormRow>
      ))}
      <FormRow label={text.ttsDefaultVoice}>
        <Select
          value={isListed ? voice : ''}
          onChange={({ target }) =>
            target.value && onChange({ defaultVoice: target.value, typedVoice: undefined })
          }
        >
          {voices.map(({ id, name }) => (
            <option key={id} value={id}>
              {sayPreset(name, language)} ({id})
            </option>
          ))}
          <option value="">{text.ttsCustomVoice}</option>
        </Select>
        {!isListed && (
          <Input
            placeholder={text.ttsVoicePlaceholder}
            spellCheck={false}
            stored={stored && currentVoice(stored)}
            value={voice}
            onChange={({ target }) => onChange({ typedVoice: target.value })}
          />
        )}
      </FormRow>
      <FormRow label={text.ttsOutputPath}>
        <div className="flex gap-2">
          <Input
            placeholder={text.ttsOutputPlaceholder}
            spellCheck={false}
            stored={stored && (stored.outputPath ?? '')}
            value={outputPath}
            onChange={({ target }) => onChange({ outputPath: target.value })}
          />
          <IconButton variant="outline" label={text.ttsChooseFolder} onClick={() => void chooseFolder()}>
            <Folder />
          </IconButton>
        </div>
      </FormRow>
    </>
  );
}
