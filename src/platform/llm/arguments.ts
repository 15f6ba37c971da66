import { isRecord, tryTo } from '../../shared/values';

/** Parses the arguments of a tool call as the model wrote them; undefined when they are no JSON object. */
export function parseArguments(text = ''): Record<string, unknown> | undefined {
  if (!text.trim()) return {}; // a tool without parameters
  const value: unknown = tryTo(() => JSON.parse(text)) ?? tryTo(() => JSON.parse(repairJson(text)));
  if (typeof value === 'string') return parseArguments(value); // written as JSON twice
  return value === null ? {} : isRecord(value) ? value : undefined;
}

/** A text that was cut off counts to its end: looking for one from each of its quotes would take seconds. */
const TEXT_OR_COMMA = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)|,(?=\s*[,}\]])/g;

/**
 * Repairs what models often get wrong and what can mean only one thing: a code block around the JSON, a comma too many, a
 * line end within a text. What was cut off stays broken: its rest is unknown.
 */
function repairJson(text: string): string {
  return withoutCodeBlock(text).replace(TEXT_OR_COMMA, (piece) =>
    piece === ',' ? '' : piece.replace(/\p{Cc}/gu, (char) => JSON.stringify(char).slice(1, -1)),
  );
}

/** One regular expression for the whole block would take minutes where a model has written thousands of empty lines. */
function withoutCodeBlock(text: string): string {
  const block = text.trim();
  const [opening] = /^```\w*/.exec(block) ?? [];
  return opening && block.endsWith('```') ? block.slice(opening.length, -'```'.length) : text;
}
