/** The whole number that a field holds; nothing unless it is above 0. A fraction is cut off. */
export function readCount(text: string): number | undefined {
  const count = Math.trunc(Number.parseFloat(text)); // unlike parseInt, this reads the 1e5 that number fields allow
  return Number.isSafeInteger(count) && count > 0 ? count : undefined;
}
