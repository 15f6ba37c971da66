/*
 * Lets the person pick an embedding model and try it out. The chosen id lives in the parent and
 * comes back through `onChange`; the component itself keeps just the last test, together with the
 * id it was run for. A click runs `runTest`, which stores a test without an answer, waits for
 * `testModel` and then stores the answer, and `TestResult` shows it while that same model is
 * chosen.
 */
import { useState } from 'react';

import type { EmbeddingTestAnswer } from '../../../../../shared/types/memory';
import type { ModelConfig } from '../../../../../shared/types/settings';
import { messageOf } from '../../../../../shared/values';
import { useText } from '../../../lib/language';
import { loadModelLists } from '../../../services/model-lists';
import { selectEmbeddingModels } from '../../memory/vector-memory-utils';
import { Button } from '../../ui/Button';
import { Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { TestReport } from '../../ui/TestReport';
import { VM_TEXT } from './memory-panel-texts';

interface EmbeddingModelChoiceProps {
  models: ModelConfig[];
  modelId: string;
  onChange: (modelId: string) => void;
}

/** The drop-down of embedding models, and the test of the chosen one. */
export function EmbeddingModelChoice({ models, modelId, onChange }: EmbeddingModelChoiceProps) {
  const text = useText(VM_TEXT);
  const offered = selectEmbeddingModels(models);
  // The empty id counts as offered because it has an option of its own; an id that is in neither
  // place gets the hidden option below.
  const isOffered = modelId === '' || offered.some(({ id }) => id === modelId);
  /** Without an answer it is still running. */
  const [test, setTest] = useState<{ modelId: string; answer?: EmbeddingTestAnswer }>();
  const isTesting = test !== undefined && !test.answer;

  const runTest = async () => {
    // Replaces the earlier answer, so an old result is gone while the new test runs.
    setTest({ modelId });
    const answer = await testModel(modelId);
    // Uses the id from the click, not the current choice. When the person picks another model
    // meanwhile, this answer is stored under the old id and stays hidden until that model is
    // chosen again.
    setTest({ modelId, answer });
  };

  return (
    <FormRow label={text.embeddingModel} description={text.embeddingModelHint}>
      <Select value={modelId} onChange={({ target }) => onChange(target.value)}>
        <option value="">{text.selectModel}</option>
        {/* For a model that has been deleted: the list shows nothing chosen. */}
        {!isOffered && <option value={modelId} hidden />}
        {offered.map(({ id, name, embeddingDims }) => (
          <option key={id} value={id}>
            {embeddingDims ? `${name} (${embeddingDims}d)` : name}
          </option>
        ))}
      </Select>
      <Button
        variant="outline"
        size="sm"
        className="mt-1 w-fit"
        disabled={modelId === ''}
        busy={isTesting}
        onClick={() => void runTest()}
      >
        {isTesting ? text.testing : text.testConn}
      </Button>
      {/* An answer about another model would mislead. */}
      {test?.answer && test.modelId === modelId && <TestResult answer={test.answer} />}
    </FormRow>
  );
}

function TestResult({ answer }: { answer: EmbeddingTestAnswer }) {
  const text = useText(VM_TEXT);
  if (answer.ok) {
    return (
      <p role="status" className="text-sm text-success">{`${text.testOk} (${answer.dims} ${text.dims})`}</p>
    );
  }
  return (
    <div role="status" className="text-sm wrap-anywhere text-destructive">
      <TestReport message={answer.error ?? ''} prefix={text.testFail} />
    </div>
  );
}

/**
 * Turns a rejected call into an answer with `ok: false`. `runTest` has no catch, so a rejection
 * passed on here would leave the button busy. The model lists are reloaded without waiting, and a
 * failure of that does not change the test result.
 */
async function testModel(modelId: string): Promise<EmbeddingTestAnswer> {
  try {
    const answer = await window.api.embeddingTest(modelId);
    // The test may have found out the dimensions of the model, which the drop-down shows.
    if (answer.ok) void loadModelLists().catch(() => {});
    return answer;
  } catch (error) {
    return { ok: false, dims: null, error: messageOf(error) };
  }
}
