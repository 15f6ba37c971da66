/**
 * Carriage returns as on a terminal: one without a line feed begins its line anew, as progress bars do. One at the very end
 * is kept, because the next piece of the output decides what it means.
 */
export function applyCarriageReturns(text: string): string {
  if (!text.includes('\r')) return text;
  const lines = text.split('\n').map((line) => line.split('\r').findLast(Boolean) ?? '');
  return lines.join('\n') + (text.endsWith('\r') ? '\r' : '');
}
