/** Like `Promise.allSettled`, but with a limit of concurrent items, which start in their order. */
export async function mapWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item, index: number) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  const results: PromiseSettledResult<Result>[] = [];
  const queue = items.entries(); // one iterator for all workers: each takes the next item when it is free
  const runWorker = async () => {
    for (const [index, item] of queue) {
      [results[index]] = await Promise.allSettled([work(item, index)]);
    }
  };
  await Promise.all(Array.from({ length: Math.min(Math.max(1, limit), items.length) }, runWorker));
  return results;
}
