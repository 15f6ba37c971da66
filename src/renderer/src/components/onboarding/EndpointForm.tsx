/*
 * Collects the address, key and model for one chosen preset and lets the person test them before
 * going on. The entries belong to the parent: an edit goes out through `onChange` as a new
 * `Endpoint` and comes back as a prop, while the form itself keeps nothing but its last test. That
 * test is tied to the entries by object identity, so the parent has to pass the same object until
 * something changes. Continuing hands over the outcome of the test, and skipping hands over
 * nothing.
 */
import { Check, X } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';

import type { ProviderPreset } from '../../../../shared/model-presets';
import type { ProviderTestResult } from '../../../../shared/types/settings';
import { messageOf } from '../../../../shared/values';
import { classNames } from '../../lib/class-names';
import { useText } from '../../lib/language';
import { prefersReducedMotion } from '../../lib/prefers-reduced-motion';
import { Button } from '../ui/Button';
import { Collapsible } from '../ui/Collapsible';
import { Input } from '../ui/Input';
import { FormRow } from '../ui/Section';
import { TestReport } from '../ui/TestReport';
import { LLM_CONFIG_TEXT } from './llm-config-texts';

export interface Endpoint {
  /** Empty until a provider is chosen. */
  presetId: string;
  /**
   * Filled in from the preset; the form shows a field for it only when the preset has none.
   */
  baseURL: string;
  /**
   * Held as typed, blanks included.
   */
  apiKey: string;
  modelId: string;
}

interface EndpointFormProps {
  preset: ProviderPreset;
  endpoint: Endpoint;
  onChange: (endpoint: Endpoint) => void;
  onSkip: () => void;
  /** Hands over whether the test of these entries has succeeded, if there was one. */
  onContinue: (isAccepted: boolean | undefined) => void;
}

export function EndpointForm({ preset, endpoint, onChange, onSkip, onContinue }: EndpointFormProps) {
  const text = useText(LLM_CONFIG_TEXT);
  const form = useRef<HTMLFormElement>(null);
  // Unset before the first test, without a `result` while one runs, and with a `result` once it
  // has ended.
  const [lastTest, setLastTest] = useState<{ endpoint: Endpoint; result?: ProviderTestResult }>();
  const test = lastTest?.endpoint === endpoint ? lastTest : undefined; // a result is outdated once a field has changed
  const result = test?.result;
  // An edit during a test ends this at once, because `test` no longer matches, so the new entries
  // can be tested without waiting for the old answer.
  const isTesting = test !== undefined && !result;
  // Covers the address even when its field is hidden, and counts a value of blanks alone as
  // missing.
  const isComplete = Object.values(endpoint).every((value) => value.trim() !== '');

  // Runs once per mount, and the parent remounts the form for another preset. The first input is
  // the address if the preset has none, otherwise the key. Focusing must not scroll by itself,
  // since `showEnd` does the scrolling.
  useEffect(() => {
    const field = form.current?.querySelector('input');
    field?.focus({ preventScroll: true });
    showEnd(form.current);
  }, []);
  // An edit sets `result` back to undefined, which also runs this effect; the check keeps the
  // window still then.
  useEffect(() => {
    if (result) showEnd(form.current); // it pushes the buttons out of the window
  }, [result]);

  const edit = (part: Partial<Endpoint>) => onChange({ ...endpoint, ...part });
  // Marks the current entries as being tested, then stores the answer beside them. The model ID is
  // not sent, yet changing it outdates the answer too, because the whole endpoint is compared.
  const runTest = async () => {
    setLastTest({ endpoint });
    const { baseURL, apiKey } = endpoint;
    // A rejected call becomes an ordinary failed result; otherwise the button would stay busy and
    // no reason would appear.
    const answer = await window.api
      .testProvider({ baseURL, apiKey })
      .catch((error: unknown) => ({ success: false, message: messageOf(error) }));
    // Compares with the latest state, not the one from the click. If A is tested, then edited to B
    // and tested again, a late answer for A finds B here and is dropped.
    setLastTest((last) => (last?.endpoint === endpoint ? { endpoint, result: answer } : last));
  };
  // Keeps the browser from loading a new page. Without a finished test of the current entries
  // `onContinue` gets undefined, which the wizard takes as a request to test them itself.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (isComplete) onContinue(result?.success);
  };

  return (
    <form ref={form} onSubmit={submit} className="mt-6 flex animate-rise-in scroll-mb-8 flex-col gap-4">
      {preset.baseURL === '' && (
        <FormRow label={text.apiEndpoint}>
          <Input
            value={endpoint.baseURL}
            placeholder="https://api.example.com/v1"
            onChange={(event) => edit({ baseURL: event.target.value })}
          />
        </FormRow>
      )}
      <FormRow label={text.apiKey}>
        <Input
          type="password"
          autoComplete="off"
          value={endpoint.apiKey}
          placeholder={text.apiKeyPlaceholder}
          onChange={(event) => edit({ apiKey: event.target.value })}
        />
      </FormRow>
      <FormRow label={text.modelId}>
        <Input
          value={endpoint.modelId}
          placeholder={text.modelIdPlaceholder}
          spellCheck={false}
          onChange={(event) => edit({ modelId: event.target.value })}
        />
      </FormRow>
      {preset.popularModels.length > 0 && (
        <div role="group" aria-label={text.popularModels}>
          <div className="text-xs text-muted-foreground">{text.popularModels}</div>
          <div className="mt-1.5 flex flex-wrap gap-1.5">
            {preset.popularModels.map((modelId) => (
              <ModelChip
                key={modelId}
                modelId={modelId}
                isChosen={modelId === endpoint.modelId}
                onChoose={() => edit({ modelId })}
              />
            ))}
          </div>
        </div>
      )}
      {result && <TestResult result={result} />}
      <div className="flex flex-wrap items-center justify-end gap-2">
        <Button
          variant="outline"
          className="mr-auto"
          busy={isTesting}
          disabled={!isComplete}
          onClick={() => void runTest()}
        >
          {isTesting ? text.testing : text.testConnection}
        </Button>
        <Button variant="ghost" onClick={onSkip}>
          {text.skipBtn}
        </Button>
        <Button type="submit" disabled={!isComplete}>
          {text.continueBtn}
        </Button>
      </div>
      <Collapsible title={text.secondaryModel} className="text-muted-foreground">
        <p className="pb-1 pl-5 text-xs">{text.secondaryHint}</p>
      </Collapsible>
    </form>
  );
}

/**
 * Brings the lower edge of the form, where the buttons are, into view; the form's `scroll-mb-8`
 * leaves a gap below it. Does nothing without an element.
 */
function showEnd(form: HTMLElement | null): void {
  form?.scrollIntoView({ block: 'end', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
}

/**
 * The explicit button type matters inside the form, where a plain button would submit it. Typing a
 * listed ID by hand marks its chip as well, since the choice is derived from the entry.
 */
function ModelChip({
  modelId,
  isChosen,
  onChoose,
}: {
  modelId: string;
  isChosen: boolean;
  onChoose: () => void;
}) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      onClick={onChoose}
      className={classNames(
        'rounded-full border px-2.5 py-0.5 text-xs transition-colors',
        isChosen
          ? 'border-primary bg-primary/10 text-primary'
          : 'text-muted-foreground hover:bg-accent hover:text-accent-foreground',
      )}
    >
      {modelId}
    </button>
  );
}

/**
 * Shows a missing latency as 0ms. An empty failure message is replaced too, which is why `||` is
 * used there and not `??`.
 */
function TestResult({ result }: { result: ProviderTestResult }) {
  const text = useText(LLM_CONFIG_TEXT);
  const Icon = result.success ? Check : X;
  return (
    <div
      role="status"
      className={classNames(
        'flex gap-2 text-sm wrap-anywhere',
        result.success ? 'text-success' : 'text-destructive',
      )}
    >
      <Icon className="mt-0.5 shrink-0" />
      <div className="min-w-0">
        {result.success ? (
          <p>{`${text.connectionSuccess} (${result.latencyMs ?? 0}ms)`}</p>
        ) : (
          <TestReport message={result.message || text.unknownError} prefix={`${text.connectionFailed}: `} />
        )}
      </div>
    </div>
  );
}
