/*
 * Leads through language, vault, service, model and the final step, and hands one result to the
 * parent at the end. `step` decides what is shown and only moves forward; the vault step is left
 * out if there is a vault already. The model step fills `configured` and `modelState`, which the
 * last step and `complete` read.
 */
import { useState } from 'react';

import type { Language, ModelConfig, ProviderConfig } from '../../../../shared/types/settings';
import { useLanguage } from '../../lib/language';
import { VaultSelector } from '../desktop/VaultSelector';
import { CompletionStep, type ModelState } from './CompletionStep';
import { FirstRunScreen } from './FirstRunScreen';
import { LanguageSelectStep } from './LanguageSelectStep';
import { LLMConfigStep } from './LLMConfigStep';
import { ServiceModeStep } from './ServiceModeStep';
import { StepIndicator } from './StepIndicator';

export const STEP_IDS = ['language', 'vault', 'service', 'model', 'done'] as const;
type StepId = (typeof STEP_IDS)[number];

export interface OnboardingResult {
  /** Which button ended it. */
  action: 'start' | 'configure';
  /** Missing when the person skipped the model. */
  provider: ProviderConfig | null;
  /**
   * Holds the one model set up here, or nothing after a skip.
   */
  models: ModelConfig[];
  /**
   * The ID of that model, or an empty string if there is none.
   */
  defaultModelId: string;
}

interface OnboardingWizardProps {
  hasVault: boolean;
  /** The name of the default model when the wizard is run again; it stays the default. */
  defaultModelName?: string;
  onLanguageChange: (language: Language) => void;
  onVaultSelect: (path: string) => void;
  onComplete: (result: OnboardingResult) => void;
}

/** The onboarding wizard: leads a new user to a first model. It stores nothing; the parent saves its result. */
export function OnboardingWizard({
  hasVault,
  defaultModelName,
  onLanguageChange,
  onVaultSelect,
  onComplete,
}: OnboardingWizardProps) {
  const language = useLanguage();
  const [step, setStep] = useState<StepId>('language');
  const [configured, setConfigured] = useState<{ provider: ProviderConfig; model: ModelConfig }>();
  // Stays 'missing' when the model step is skipped, since nothing else sets it.
  const [modelState, setModelState] = useState<ModelState>('missing');

  // The early returns come after the hooks, whose order must not change between renders. They also
  // narrow `step` to the three IDs that `StepIndicator` accepts.
  if (step === 'language') {
    const select = (chosen: Language) => {
      onLanguageChange(chosen);
      setStep(hasVault ? 'service' : 'vault');
    };
    return <LanguageSelectStep detectedLang={language} onSelect={select} />;
  }
  if (step === 'vault') {
    const select = (path: string) => {
      onVaultSelect(path);
      setStep('service');
    };
    return <VaultSelector onSelect={select} onLanguageChange={onLanguageChange} />;
  }

  /** What was not tested before is tested now: the last step says whether the first question can be answered. */
  const configure = (provider: ProviderConfig, model: ModelConfig, isAccepted: boolean | undefined) => {
    const show = (success: boolean) => setModelState(success ? 'ready' : 'failed');
    setConfigured({ provider, model });
    // Moves on before any answer is there, so the person does not wait for the network; the last
    // step changes when `modelState` does.
    setStep('done');
    // A result from the form, good or bad, is used as it is and not asked for twice. Only
    // undefined leads to the call below.
    if (isAccepted !== undefined) return show(isAccepted);
    setModelState('testing');
    const { baseURL, apiKey } = provider;
    // A rejected call counts as a failed test; without the second handler the last step would stay
    // at 'testing'.
    window.api.testProvider({ baseURL, apiKey }).then(
      ({ success }) => show(success),
      () => show(false),
    );
  };
  // Both buttons of the last step deliver the same data and differ only in `action`. After a skip
  // this is a null provider, no models and an empty default ID.
  const complete = (action: OnboardingResult['action']) =>
    onComplete({
      action,
      provider: configured?.provider ?? null,
      models: configured ? [configured.model] : [],
      defaultModelId: configured?.model.id ?? '',
    });
  return (
    <FirstRunScreen isTall>
      <div className="mx-auto max-w-lg">
        <StepIndicator current={step} />
        <div key={step} className="mt-10 min-h-90 animate-rise-in">
          {step === 'service' && <ServiceModeStep onSelectBYOK={() => setStep('model')} />}
          {step === 'model' && <LLMConfigStep onConfigured={configure} onSkip={() => setStep('done')} />}
          {step === 'done' && (
            <CompletionStep
              keptDefault={defaultModelName}
              model={modelState}
              onStart={() => complete('start')}
              onConfigure={() => complete('configure')}
            />
          )}
        </div>
      </div>
    </FirstRunScreen>
  );
}
