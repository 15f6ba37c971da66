const BYTE_ORDER_MARKS = [
  ['utf-8', 'efbbbf'],
  ['utf-16le', 'fffe'],
  ['utf-16be', 'feff'],
] as const;

/** Some pages name their encoding behind long scripts. */
const LONGEST_HEAD = 100_000;
const IN_PAGE =
  /^\s*<\?xml[^<>]*\sencoding\s*=\s*["']([^"'<>]+)|<meta\s[^<>]*?charset\s*=\s*["']?([^\s"'<>;/]+)/i;

/** Decodes a response in the character encoding that it declares; many older pages are not UTF-8. */
export function decodeText(bytes: Uint8Array, contentType: string): string {
  try {
    // As a stream, because otherwise Node.js 20 loses the "€" and the dashes of older European pages.
    return new TextDecoder(charsetOf(bytes, contentType)).decode(bytes, { stream: true });
  } catch {
    return new TextDecoder().decode(bytes); // unknown encoding
  }
}

function charsetOf(bytes: Uint8Array, contentType: string): string | undefined {
  const start = Buffer.from(bytes.subarray(0, LONGEST_HEAD));
  const marked = BYTE_ORDER_MARKS.find(([, mark]) => start.toString('hex', 0, 3).startsWith(mark));
  if (marked) return marked[0];
  const named = /charset\s*=\s*["']?([^\s"';]+)/i.exec(contentType);
  const inPage = /^$|html|xml/i.test(contentType) ? IN_PAGE.exec(start.toString('latin1')) : undefined;
  return named?.[1] ?? inPage?.[1] ?? inPage?.[2];
}
