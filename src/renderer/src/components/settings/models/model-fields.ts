import type { ModelConfig } from '../../../../../shared/types/settings';
import { readCount } from '../../../lib/read-count';
import type { ModelEdits } from '../../../services/model-list-changes';
import type { ModelKind } from '../picker/model-choice';

/** The form state of the dialog that edits a model. */
export interface ModelFields {
  name: string;
  role: ModelConfig['role'];
  contextWindow: string;
  supportsVision: boolean;
  kind: ModelKind;
  embeddingDims: string;
}

export const toFields = (model: ModelConfig): ModelFields => ({
  name: model.name,
  role: model.role ?? 'primary',
  contextWindow: String(model.contextWindow || ''),
  supportsVision: model.supportsVision ?? false,
  kind: model.kind ?? 'chat',
  embeddingDims: String(model.embeddingDims || ''),
});

/** No agent works with less. */
const SMALLEST_CONTEXT = 2000;

/**
 * What a context window in thousands probably means: lists of models say "128K", and some people type "128". Each message
 * would then be too long for the model, and the whole conversation be summarised again and again.
 */
export function meantContextWindow({ kind, contextWindow }: ModelFields): number | undefined {
  const count = readCount(contextWindow);
  return kind === 'chat' && count && count < SMALLEST_CONTEXT ? count * 1000 : undefined;
}

export const toEdits = (model: ModelConfig, fields: ModelFields): ModelEdits => ({
  name: fields.name.trim(),
  role: fields.role,
  supportsVision: fields.supportsVision,
  kind: fields.kind,
  ...countEdit(model, fields, 'contextWindow'),
  ...(fields.kind === 'embedding' && countEdit(model, fields, 'embeddingDims')),
});

/**
 * Clearing a field removes the stored number. A field that was empty from the start changes nothing, because the memory
 * may have stored a measured size meanwhile; neither does invalid text.
 */
function countEdit(
  model: ModelConfig,
  fields: ModelFields,
  key: 'contextWindow' | 'embeddingDims',
): Partial<ModelEdits> {
  const count = readCount(fields[key]);
  if (count) return { [key]: count };
  return fields[key].trim() === '' && model[key] ? { [key]: undefined } : {};
}
