/**
 * Separates the reasoning of an answer that has only the tag "</think>" at its end, because the opening one stands in the
 * prompt. Undefined for every other answer.
 */
export function splitAtClosingTag(answer: string): { thinking: string; text: string } | undefined {
  const [tag = ''] = /\n<\/think>(?:\n+|$)/.exec(answer) ?? [];
  const [thinking = ''] = answer.split(tag, 1);
  if (!tag || thinking.includes('<think>')) return undefined;
  const isInCode = (thinking.match(/^[ \t]*(?:```|~~~)/gm)?.length ?? 0) % 2 === 1; // an answer about such tags
  if (isInCode) return undefined;
  return { thinking, text: answer.slice(thinking.length + tag.length) };
}
