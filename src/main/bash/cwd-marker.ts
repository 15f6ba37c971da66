const CONTROL = String.fromCharCode(1);
const BEGIN = `${CONTROL}__MG_CWD__`;
const MARKERS = new RegExp(`${BEGIN}([^${CONTROL}]*)${CONTROL}`, 'g');

/** Shell code that prints the working directory between control characters, after the output of a command. */
export const printCwdMarker = (pwd: string): string => `printf '${BEGIN}%s${CONTROL}' "$(${pwd})"`;

/** Keeps the marker from replacing the last line of the output, when that ends in a carriage return. */
export const endLineBeforeMarker = (output: string): string => output.replaceAll(`\r${BEGIN}`, `\n${BEGIN}`);

export const removeCwdMarkers = (output: string): string => output.replace(MARKERS, '');

/** Removes the working directory markers from the output. The last one counts: a printed file may contain others. */
export function extractCwd(output: string): { cwd: string | null; cleaned: string } {
  const last = [...output.matchAll(MARKERS)].at(-1);
  if (!last) return { cwd: null, cleaned: output };
  const text = removeCwdMarkers(output);
  let end = text.length; // a regular expression for line feeds at the end would take seconds on thousands of them
  while (text[end - 1] === '\n') end--;
  return { cwd: last[1]?.trim() || null, cleaned: text.slice(0, end) };
}
