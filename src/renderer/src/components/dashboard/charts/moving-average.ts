import { roundHalfUp } from '../../../lib/round';

/** The mean of each value and those before it; null until there are enough of them. */
export const movingAverage = (values: number[], window: number): (number | null)[] =>
  values.map((_, last) => {
    if (last < window - 1) return null;
    const part = values.slice(last - window + 1, last + 1);
    return roundHalfUp(part.reduce((sum, value) => sum + value, 0) / window);
  });
