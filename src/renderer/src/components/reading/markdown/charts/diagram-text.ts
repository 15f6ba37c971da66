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

/** A Sankey diagram takes only the letters of English. Others are numbers until it is drawn. */
export const hideLetters = (line: string): string =>
  line.replace(/[\u{80}-\u{fffff}]/gu, (letter) => `{u${letter.codePointAt(0)!.toString(16)}}`);
export const showLetters = (svg: string): string =>
  svg.replace(/\{u([\da-f]{2,5})\}/g, (hidden, number: string) => {
    const code = parseInt(number, 16);
    return code < 0x80 ? hidden : String.fromCodePoint(code); // never a sign of the markup
  });
