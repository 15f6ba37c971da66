/** Rounds to this many decimals, halves up. 15 digits hide the binary error that makes 1.005 slightly less than that. */
export function roundHalfUp(value: number, decimals = 0): number {
  const factor = 10 ** decimals;
  return Math.round(Number((value * factor).toPrecision(15))) / factor;
}
