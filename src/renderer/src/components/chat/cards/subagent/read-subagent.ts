import { FAILURES } from '../../../../../../shared/failures';
import type { Language } from '../../../../../../shared/types/settings';
import { isRecord, listOr, numberOr } from '../../../../../../shared/values';
import { parseJson, shownText } from '../../../../lib/read-result';

interface SubagentArgs {
  /** The fields are empty when the call leaves them out. */
  agentType: string;
  name: string;
  description: string;
}

/** Parses the arguments of a sub-agent call; text that is not JSON becomes the description. */
export function parseSubagentArgs(args: string): SubagentArgs {
  const value = parseJson(args);
  const fields = isRecord(value) ? value : { description: value === undefined ? args : '' };
  return {
    agentType: shownText(fields.agent_type),
    name: shownText(fields.name),
    description: shownText(fields.description),
  };
}

export interface SubagentResult {
  agentType: string;
  agentName: string;
  success: boolean;
  output: string;
  turns: number;
  toolCalls: number;
  error: string;
  description: string;
}

export interface SubagentBatch {
  batch: true;
  results: SubagentResult[];
  totalDurationSeconds: number;
}

export function parseSubagentResult(
  result: string | undefined,
): SubagentBatch | (SubagentResult & { batch?: undefined }) | undefined {
  const answer = parseJson(result);
  if (!isRecord(answer)) return undefined;
  if (Array.isArray(answer.results)) {
    return {
      batch: true,
      results: answer.results.map(readResult),
      totalDurationSeconds: numberOr(answer.totalDurationSeconds, 0),
    };
  }
  return 'agentType' in answer ? readResult(answer) : undefined;
}

/** What a sub-agent wrote, as it is, or that it wrote nothing, in this language. */
export const sayOutput = (output: string, language: Language): string =>
  output === FAILURES.subagentSilent.text ? FAILURES.subagentSilent[language] : output;

/** Id of the sub-agent that a finished call opens: in a batch, the first one that started. Empty when there is none. */
export function findSubagentId(result: string | undefined): string {
  const answer = parseJson(result);
  if (!isRecord(answer)) return '';
  const ids = [answer, ...listOr(answer.results).filter(isRecord)].map((run) => shownText(run.subagentId));
  return ids.find(Boolean) ?? '';
}

function readResult(value: unknown): SubagentResult {
  const fields = isRecord(value) ? value : {};
  return {
    agentType: shownText(fields.agentType),
    agentName: shownText(fields.agentName),
    success: fields.success === true,
    output: shownText(fields.output),
    turns: numberOr(fields.turns, 0),
    toolCalls: numberOr(fields.toolCalls, 0),
    error: shownText(fields.error),
    description: shownText(fields.description),
  };
}
