const WIDE = /[\u2e80-\uffdc]/g;

/** Roughly how wide a text will be in pixels: ideographs are as wide as they are high, other letters a little over half. */
export function estimateTextWidth(text: string, fontSize: number): number {
  const wide = text.match(WIDE)?.length ?? 0;
  return (wide + (text.length - wide) * 0.6) * fontSize;
}

const WORD = /[\u2e80-\uffdc]|[^\s\u2e80-\uffdc]+|\s+/g;

/** Breaks a text into lines between its words, or between ideographs. */
export function wrapText(text: string, fontSize: number, width: number): string {
  const lines = [''];
  for (const word of text.match(WORD) ?? []) {
    const line = lines.at(-1)!;
    if (line && word.trim() && estimateTextWidth(line + word, fontSize) > width) lines.push(word);
    else lines[lines.length - 1] = line + word;
  }
  return lines.map((line) => line.trim()).join('\n');
}

/** How many lines a text takes. They end at words, or between ideographs. */
export function countLines(text: string, fontSize: number, width: number): number {
  let lines = 1;
  let used = 0;
  for (const word of text.match(WORD) ?? []) {
    const wordWidth = estimateTextWidth(word, fontSize);
    if (used > 0 && used + wordWidth > width && word.trim()) {
      lines += 1;
      used = 0;
    }
    lines += Math.floor(wordWidth / width); // a longer word is broken
    used += wordWidth % width;
  }
  return lines;
}
