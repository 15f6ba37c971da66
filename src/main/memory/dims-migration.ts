import { DEFAULT_EMBEDDING_DIMS } from '../../shared/embedding-models';

/** More than this the vector table does not take. */
const MAX_DIMS = 8192;

export interface DimsDecision {
  action: 'init' | 'keep' | 'rebuild';
  dims: number;
}

/** Whether the vector table has to be made, and for vectors of which length. Null stands for an unknown one. */
export function decideDimsMigration(storedDims: number | null, modelDims: number | null): DimsDecision {
  if (storedDims === null) return { action: 'init', dims: modelDims ?? DEFAULT_EMBEDDING_DIMS };
  if (modelDims === null || modelDims === storedDims) return { action: 'keep', dims: storedDims };
  return { action: 'rebuild', dims: modelDims };
}

/** Null for anything but a possible length: settings and stores are not validated, and this one goes into SQL. */
export function toDims(value: unknown): number | null {
  const dims = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value;
  return typeof dims === 'number' && Number.isInteger(dims) && dims >= 1 && dims <= MAX_DIMS ? dims : null;
}
