import { createHash } from 'node:crypto';

import { numberOr, textList } from '../../../src/shared/values';

const DIMENSIONS = 256;

/** Deterministic embeddings: texts that share words have similar vectors. */
export function embed(body: Record<string, unknown>): object {
  const dimensions = numberOr(body.dimensions, DIMENSIONS);
  const texts = typeof body.input === 'string' ? [body.input] : textList(body.input);
  const data = texts.map((text, index) => ({
    object: 'embedding',
    index,
    embedding: vectorOf(text, dimensions),
  }));
  return { object: 'list', model: body.model, data, usage: { prompt_tokens: 1, total_tokens: 1 } };
}

function vectorOf(text: string, dimensions: number): number[] {
  const vector = Array.from({ length: dimensions }, () => 0.01); // the cosine of an empty text is defined, too
  // A Chinese character counts as a word.
  for (const word of text.toLowerCase().match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? []) {
    const place = createHash('sha256').update(word).digest().readUInt32BE() % dimensions;
    vector[place] = (vector[place] ?? 0) + 1;
  }
  const length = Math.hypot(...vector);
  return vector.map((value) => value / length);
}
