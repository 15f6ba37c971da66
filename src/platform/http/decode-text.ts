const BYTE_ORDER_MARKS = [
  ['utf-8', 'efbbbf'],
  ['utf-16le', 'fffe'],
  ['utf-16be', 'feff'],
] as const;

/** Decodes a response in the character encoding that it declares; many older pages are not UTF-8. */
export function decodeText(bytes: Uint8Array, contentType: string): string {
  try {
    return new TextDecoder(charsetOf(bytes, contentType)).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes); // unknown encoding
  }
}

function charsetOf(bytes: Uint8Array, contentType: string): string | undefined {
  const start = Buffer.from(bytes.subarray(0, 1024));
  const marked = BYTE_ORDER_MARKS.find(([, mark]) => start.toString('hex').startsWith(mark));
  if (marked) return marked[0];
  const named = /charset\s*=\s*["']?([^\s"';]+)/i.exec(contentType);
  const inPage = /html/i.test(contentType)
    ? /<meta[^>]+charset\s*=\s*["']?([^\s"'>;/]+)/i.exec(start.toString('latin1'))
    : undefined;
  return (named ?? inPage)?.[1];
}
