/** Loads the next item in advance, while the current one is still in use, until there is none. */
export async function* prefetch<Item>(load: () => Promise<Item | undefined>): AsyncGenerator<Item> {
  const loadNext = () => {
    const next = load();
    next.catch(() => {}); // no unhandled rejection: the error is thrown when the item is awaited
    return next;
  };
  let next = loadNext();
  for (let item = await next; item !== undefined; item = await next) {
    next = loadNext();
    yield item;
  }
}
