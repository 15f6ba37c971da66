/** Loads the next items in advance, while the current one is still in use, until there is none. */
export async function* prefetch<Item>(
  load: () => Promise<Item | undefined>,
  ahead = 1,
): AsyncGenerator<Item> {
  const loadNext = () => {
    const next = load();
    next.catch(() => {}); // no unhandled rejection: the error is thrown when the item is awaited
    return next;
  };
  const next = Array.from({ length: ahead }, loadNext);
  for (let item = await next.shift(); item !== undefined; item = await next.shift()) {
    next.push(loadNext());
    yield item;
  }
}
