/** In tokens. */
export const COMPACT_THRESHOLD_PRESETS = [
  { value: 50_000, label: '50k' },
  { value: 100_000, label: '100k' },
  { value: 200_000, label: '200k' },
  { value: 500_000, label: '500k' },
  { value: 1_000_000, label: '1M' },
];

/**
 * Only an exact match counts: 100,000 is a preset, while 100,001 or 150,000 is not.
 */
export const isCompactThresholdPreset = (tokens: number): boolean =>
  COMPACT_THRESHOLD_PRESETS.some(({ value }) => value === tokens);
