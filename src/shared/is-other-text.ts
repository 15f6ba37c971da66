/**
 * Whether another text has taken the place of one. An edited text still begins or ends as before, for at least a quarter of
 * its length.
 */
export function isOtherText(old: string, now: string): boolean {
  const length = Math.min(old.length, now.length);
  let same = 0;
  while (same < length && old[same] === now[same]) same++;
  for (let end = 1; same < length && old.at(-end) === now.at(-end); end++) same++;
  return same < length / 4;
}
