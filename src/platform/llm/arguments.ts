import { isRecord, tryTo } from '../../shared/values';

/** Parses the arguments of a tool call as the model wrote them; undefined when they are no JSON object. */
export function parseArguments(text = ''): Record<string, unknown> | undefined {
  if (!text.trim()) return {}; // a tool without parameters
  const value: unknown = tryTo(() => JSON.parse(text)) ?? tryTo(() => JSON.parse(repairJson(text)));
  if (typeof value === 'string') return parseArguments(value); // written as JSON twice
  return value === null ? {} : isRecord(value) ? value : undefined;
}

const CODE_BLOCK = /^\s*```\w*\s*\n([^]*?)\n?\s*```\s*$/;
/** A text that was cut off counts to its end: looking for one from each of its quotes would take seconds. */
const TEXT_OR_COMMA = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)|,(?=\s*[,}\]])/g;

/**
 * Repairs what models often get wrong and what can mean only one thing: a code block around the JSON, a comma too many, a
 * line end within a text. What was cut off stays broken: its rest is unknown.
 */
function repairJson(text: string): string {
  const json = CODE_BLOCK.exec(text)?.[1] ?? text;
  return json.replace(TEXT_OR_COMMA, (piece) =>
    piece === ',' ? '' : piece.replace(/\p{Cc}/gu, (char) => JSON.stringify(char).slice(1, -1)),
  );
}
