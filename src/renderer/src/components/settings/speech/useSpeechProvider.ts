import { useState } from 'react';

import type { TTSProviderRuntime } from '../../../../../shared/types/speech';
import { useForm } from '../../../hooks/useDraft';
import { isComplete, toSave } from './speech-providers';

/** What a person can change of a provider. */
export interface SpeechFields {
  auth_values: Record<string, string>;
  /** Undefined when none was chosen. */
  defaultVoice: string | undefined;
  /** Wins over the chosen voice. */
  typedVoice: string | undefined;
  outputPath: string | undefined;
}

type Action = 'save' | 'test';

/** How the last action ended. */
export interface SpeechOutcome {
  action: Action;
  /** Whether a required field was empty when it was saved. */
  isIncomplete?: boolean;
  /** Of the generated audio. */
  fileName?: string;
  failure?: unknown;
}

/** The form for one speech provider, which is saved and tested as a whole. */
export function useSpeechProvider(
  /** As it is stored, or a preset. */
  base: TTSProviderRuntime,
  isSaved: boolean,
  /** The id of the one that speaks now. */
  activeId: string | null,
  onSaved: () => Promise<void>,
) {
  const stored: SpeechFields = {
    auth_values: isSaved ? base.auth_values : {}, // or the usual address of a preset would count as stored
    defaultVoice: base.defaultVoice || undefined, // an empty one means none, while an emptied field has to stay empty
    typedVoice: undefined,
    outputPath: base.outputPath,
  };
  const draft = useForm(stored, 'auth_values');
  const [action, setAction] = useState<Action>();
  const [outcome, setOutcome] = useState<SpeechOutcome>();

  const withFields = ({ typedVoice, auth_values, ...fields }: SpeechFields): TTSProviderRuntime => ({
    ...base,
    ...fields,
    auth_values: { ...base.auth_values, ...auth_values },
    defaultVoice: typedVoice ?? fields.defaultVoice,
  });

  const mayReplace = activeId === null || activeId === base.id;
  /** Saves the provider. One that cannot speak yet takes no other out of use. What was typed since then stays. */
  const store = (use: boolean) =>
    draft.save(async (fields) => {
      const provider = withFields(fields);
      await window.api.ttsSaveProvider(toSave(provider, mayReplace || (use && isComplete(provider))));
      await onSaved();
    });
  const test = async () => {
    const { success, fileName, error: problem } = await window.api.ttsTestProvider(base.id);
    if (!success) throw new Error(problem);
    if (!mayReplace) await window.api.ttsSetActiveProvider(base.id);
    await onSaved();
    return fileName;
  };
  const run = async (next: Action) => {
    if (action) return;
    setAction(next);
    setOutcome(undefined);
    try {
      const isIncomplete = !isComplete(withFields(draft.value));
      await store(next === 'save');
      setOutcome({ action: next, isIncomplete, fileName: next === 'test' ? await test() : undefined });
    } catch (failure) {
      setOutcome({ action: next, failure });
    }
    setAction(undefined);
  };

  return { provider: withFields(draft.value), change: draft.change, action, outcome, run };
}
