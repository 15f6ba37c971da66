import { DEFAULT_EMBEDDING_DIMS } from '../../../shared/embedding-models';

/** Limit of the vector extension. */
const MAX_DIMS = 8192;

export interface DimsDecision {
  action: 'init' | 'keep' | 'rebuild';
  dims: number;
}

/** Decides whether the vector table must be created, kept or rebuilt. Null means an unknown dimension. */
export function decideDimsMigration(storedDims: number | null, modelDims: number | null): DimsDecision {
  if (storedDims === null) return { action: 'init', dims: modelDims ?? DEFAULT_EMBEDDING_DIMS };
  if (modelDims === null || modelDims === storedDims) return { action: 'keep', dims: storedDims };
  return { action: 'rebuild', dims: modelDims };
}

/** Validates a dimension from the settings or the store, because it becomes part of an SQL statement. */
export function toDims(value: unknown): number | null {
  const dims = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value;
  return typeof dims === 'number' && Number.isInteger(dims) && dims >= 1 && dims <= MAX_DIMS ? dims : null;
}
