/**
 * The JSON object or list in a model's answer, as text. Models like to wrap it in words or a code block, so the outermost
 * brackets count. Undefined without any.
 */
export function findJson(answer: string, kind: 'object' | 'list'): string | undefined {
  const [open, close] = kind === 'object' ? '{}' : '[]';
  const fenced = /```(?:json)?([^]*?)```/i.exec(answer)?.[1];
  for (const text of [fenced, answer]) {
    const [start, end] = [text?.indexOf(open!) ?? -1, text?.lastIndexOf(close!) ?? -1];
    if (start >= 0 && end > start) return text?.slice(start, end + 1);
  }
  return undefined;
}
