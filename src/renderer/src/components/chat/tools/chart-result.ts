import { parseMaybeDoubleEncodedObject } from '../../../lib/read-result';

/** What "render_chart" answered: `valid` with the `option` that it checked, or the `errors` that it found. */
export const parseChartResult = (result: string | undefined): Record<string, unknown> | undefined =>
  parseMaybeDoubleEncodedObject(result);
