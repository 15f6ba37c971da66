/** Compares props for React's `memo`, arrays item by item, because some lists are created anew at every render. */
export function areSameProps<Props extends object>(before: Props, after: Props): boolean {
  const names = Object.keys(after) as (keyof Props)[];
  return (
    names.length === Object.keys(before).length && names.every((name) => isSame(before[name], after[name]))
  );
}

const isSame = (before: unknown, after: unknown): boolean =>
  Object.is(before, after) ||
  (Array.isArray(before) &&
    Array.isArray(after) &&
    before.length === after.length &&
    before.every((item, index) => item === after[index]));
