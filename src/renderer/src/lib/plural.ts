/** A count with its noun in English: "1 note", "2 notes". `many` is for nouns that take no "s". */
export const plural = (count: number | string, noun: string, many = `${noun}s`): string =>
  `${count} ${Number(count) === 1 ? noun : many}`;
