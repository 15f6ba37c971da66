/**
 * Separates the reasoning of an answer that has only the tag "</think>" at its end, because the opening one stands in the
 * prompt. Undefined for every other answer.
 */
export function splitAtClosingTag(answer: string): { thinking: string; text: string } | undefined {
  const found = CLOSING_TAG.exec(answer);
  const thinking = answer.slice(0, found?.index);
  if (!found || thinking.includes('<think>') || endsInCode(thinking)) return undefined;
  return { thinking, text: answer.slice(thinking.length + found[0].length) };
}

/** On a line of its own, or at the end of a sentence: an answer may be about such tags. */
const CLOSING_TAG = /(?:\n<\/think>(?:\n+|$)|(?<=[.!?…。！？])<\/think>\s*)/;

function endsInCode(text: string): boolean {
  const isOdd = (marks: RegExpMatchArray | null) => (marks?.length ?? 0) % 2 === 1;
  return (
    isOdd(text.match(/^[ \t]*(?:```|~~~)/gm)) || isOdd(text.slice(text.lastIndexOf('\n') + 1).match(/`+/g))
  );
}
