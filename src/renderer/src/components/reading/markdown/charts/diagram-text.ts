/** A longer line is no label: it stays as it is, because the expressions that read one may take long. */
export const LONGEST_LINE = 200;

/** Writes signs as entities, which Mermaid shows and never reads as syntax. */
export const escapeSigns = (text: string, signs: RegExp): string =>
  text.replace(signs, (sign) => `#${sign.charCodeAt(0)};`);

export const quote = (text: string): string => `"${text.trim().replaceAll('"', '#quot;')}"`;

/** Mermaid takes "#" for a comment and ";" for the end of a line. Entities such as "#35;" and a last ";" stay. */
export const keepText = (text: string): string =>
  text.replace(
    /(#(?:[3-9]\d|\d{3,}|[a-z]+);|;\s*$)|[#;]/gi,
    (sign, kept?: string) => kept ?? `#${sign.charCodeAt(0)};`,
  );
