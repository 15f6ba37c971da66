const DAY_IN_NAME = /(?<!\d)((?:19|20)\d\d)([-_.]?)(\d\d)\2(\d\d)(?!\d)(?=[^/]*$)/;

/**
 * When a file was written, in epoch milliseconds. A whole day in its name, as in a diary, counts before the time of the
 * file, which is lost when a vault is copied or comes from git. One after that time is the day of a plan.
 */
export function writtenAt(path: string, mtimeMs: number): number {
  const [, year, , month, day] = DAY_IN_NAME.exec(path) ?? [];
  return Math.min((year && Date.parse(`${year}-${month}-${day}`)) || mtimeMs, mtimeMs);
}
