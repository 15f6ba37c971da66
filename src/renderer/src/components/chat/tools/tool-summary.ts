import { shorten, startOf } from '../../../../../shared/cut-text';
import { listOr, parseJson, parseRecord, shownText } from '../../../lib/read-result';
import { parseSubagentArgs } from '../cards/subagent/read-subagent';
import { parseChartResult } from './chart-result';
import { parseResultRows } from './query-rows';
import { isFailedToolResult } from './tool-status';

const SUMMARY_CHARS = 50;

/** Short summary of a call, shown beside its label; empty when there is nothing to show yet. */
export function getSummary(name: string, args: string, result?: string): string {
  const field = (key: string): string => shownText(parseRecord(args)?.[key]);
  switch (name) {
    case 'read_note_content':
    case 'write_file':
    case 'edit_file':
      return field('path');
    case 'list_files':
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
      return summarizeQuery(result);
    case 'render_chart':
      return summarizeChart(result);
    case 'generate_image':
      return summarizeImage(result || args);
    case 'spawn_subagent': {
      const { name: agentName, agentType, description } = parseSubagentArgs(args);
      return agentName || agentType || description;
    }
    default:
      return '';
  }
}

function summarizeQuery(result: string | undefined): string {
  const rows = parseResultRows(result);
  if (rows) return `${rows.length} 条结果`;
  const isAnswered = parseJson(result) !== undefined; // plain text instead of JSON is an error message
  return isAnswered && !isFailedToolResult(result) ? '已完成' : '';
}

function summarizeChart(result: string | undefined): string {
  if (!result) return '验证中...';
  const answer = parseChartResult(result);
  if (answer?.valid === true) return '验证通过';
  const [problem] = listOr(answer?.errors);
  return problem === undefined ? '' : `验证失败: ${shownText(problem)}`;
}

function summarizeImage(text: string): string {
  const { error, fileName, prompt } = parseRecord(text) ?? {};
  if (error === 'NOT_CONFIGURED') return '未配置';
  return shownText(fileName) || startOf(shownText(prompt), SUMMARY_CHARS);
}
