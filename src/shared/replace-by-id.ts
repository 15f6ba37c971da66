/** Puts an item in the place of the one with the same id, or at the end of the list. */
export function replaceById<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const place = items.findIndex(({ id }) => id === item.id);
  return place === -1 ? [...items, item] : items.with(place, item);
}
