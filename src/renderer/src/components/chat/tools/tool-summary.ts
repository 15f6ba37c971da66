/*
 * Picks the few words that a tool card shows beside its label, depending on the tool. File, web,
 * shell and speech tools are summed up from their arguments, queries and charts from their result,
 * and images from the result as soon as there is one. Arguments may still be incomplete JSON,
 * which gives an empty text rather than an error. A tool without a case here has no summary.
 */
import { shorten, startOf } from '../../../../../shared/cut-text';
import { describeFailure } from '../../../../../shared/describe-failure';
import type { Language } from '../../../../../shared/types/settings';
import { listOr } from '../../../../../shared/values';
import { parseJson, parseRecord, shownText } from '../../../lib/read-result';
import { parseSubagentArgs } from '../cards/subagent/read-subagent';
import { parseChartResult } from './chart-result';
import { parseResultRows } from './query-rows';
import { isFailedToolResult } from './tool-status';
import { type ToolText, TOOL_TEXT } from './tool-texts';

const SUMMARY_CHARS = 50;

/** Short summary of a call, shown beside its label; empty when there is nothing to show yet. */
export function getSummary(
  name: string,
  args: string,
  result: string | undefined,
  language: Language,
): string {
  const say = TOOL_TEXT[language];
  // Parses the arguments anew with each call; a field that is missing or not yet readable becomes
  // an empty text.
  const field = (key: string): string => shownText(parseRecord(args)?.[key]);
  switch (name) {
    case 'read_note_content':
    case 'write_file':
    case 'edit_file':
      return field('path');
    case 'list_files':
      // Readable arguments without a path mean the root, shown as a dot. Unreadable ones show
      // nothing, so the dot does not flash up before a path has arrived.
      return parseRecord(args) ? field('path') || '.' : '';
    case 'web_search':
      return field('query');
    case 'fetch_url':
      return field('url');
    case 'bash':
      return startOf(field('command'), SUMMARY_CHARS);
    case 'text_to_speech': {
      const text = field('text');
      return shorten(text, SUMMARY_CHARS);
    }
    case 'query_vault_db':
      return summarizeQuery(result, say);
    case 'render_chart':
      return summarizeChart(result, language);
    case 'generate_image':
      // Before there is a result, the prompt is taken from the arguments; afterwards the file name
      // from the result comes first.
      return summarizeImage(result || args, say);
    case 'spawn_subagent': {
      const { name: agentName, agentType, description } = parseSubagentArgs(args);
      // The first of the three that is not empty wins: with a type of research and a description
      // of Look, the card says research.
      return agentName || agentType || description;
    }
    default:
      return '';
  }
}

function summarizeQuery(result: string | undefined, say: ToolText): string {
  const rows = parseResultRows(result);
  // An empty list of rows does not end here: it goes on to the check below and reads as finished.
  if (rows) return say.results(rows.length);
  const isAnswered = parseJson(result) !== undefined; // plain text instead of JSON is an error message
  return isAnswered && !isFailedToolResult(result) ? say.finished : '';
}

function summarizeChart(result: string | undefined, language: Language): string {
  const say = TOOL_TEXT[language];
  if (!result) return say.checking;
  const answer = parseChartResult(result);
  // Strictly true, so an answer that lacks the field is not taken for a valid chart.
  if (answer?.valid === true) return say.valid;
  // Just the first problem is named. When the answer lists none, the summary stays empty.
  const [problem] = listOr(answer?.errors);
  return problem === undefined ? '' : say.notValid(describeFailure(shownText(problem), language));
}

function summarizeImage(text: string, say: ToolText): string {
  const { error, fileName, prompt } = parseRecord(text) ?? {};
  if (error === 'NOT_CONFIGURED') return say.notConfigured;
  return shownText(fileName) || startOf(shownText(prompt), SUMMARY_CHARS);
}
