/** The time of a change, always later than the last one: the clock of the computer that made it may be ahead. */
export const timeAfter = (lastChange: number): number => Math.max(Date.now(), lastChange + 1);
