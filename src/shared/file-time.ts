/** A timestamp for file names, valid on every system, such as "2026-01-31T08-15-30-123Z". */
export const fileTime = (time = new Date()): string => time.toISOString().replace(/[:.]/g, '-');

/** The same up to the second: "2026-01-31T08-15-30". */
export const fileTimeToSecond = (time = new Date()): string => fileTime(time).slice(0, 19);
