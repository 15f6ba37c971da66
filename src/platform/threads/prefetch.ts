/** Loads each item while the one before it is still in use, until there is none. */
export async function* prefetch<Item>(load: () => Promise<Item | undefined>): AsyncGenerator<Item> {
  const loadNext = () => {
    const next = load();
    next.catch(() => {}); // reported when its turn comes; until then it would count as unhandled
    return next;
  };
  let next = loadNext();
  for (let item = await next; item !== undefined; item = await next) {
    next = loadNext();
    yield item;
  }
}
