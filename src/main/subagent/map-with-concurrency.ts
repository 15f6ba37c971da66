/** Like `Promise.allSettled`, but with so many items at work at the same time, begun in their order. */
export async function mapWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item, index: number) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  const results: PromiseSettledResult<Result>[] = [];
  const waiting = items.entries(); // shared: whoever is free takes the next one
  const takeTurns = async () => {
    for (const [index, item] of waiting) {
      [results[index]] = await Promise.allSettled([work(item, index)]);
    }
  };
  await Promise.all(Array.from({ length: Math.min(Math.max(1, limit), items.length) }, takeTurns));
  return results;
}
