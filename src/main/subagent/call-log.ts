import type { AgentToolResult } from '../../platform/agent';
import { textOfMessage } from '../../platform/llm';
import { shorten } from '../../shared/cut-text';
import { parseRecord, textOr } from '../../shared/values';
import { onlyReads } from '../bash/only-reads';
import { hasFailed } from '../langfuse/trace-agent';
import { WRITING_TOOLS } from './registry';

const MAX_TEXT = 80;
const MAX_CALL = 240;

/** The tool calls of one sub-agent, for the agent that has started it. */
export class CallLog {
  private readonly calls = new Map<string, { text: string; command: string; state?: 'stopped' | 'failed' }>();
  private readonly outputs = new Set<string>();

  start(id: string, name: string, args: Record<string, unknown>): void {
    const short = JSON.stringify(args, (_key, value: unknown) =>
      typeof value === 'string' ? shorten(value, MAX_TEXT) : value,
    );
    const command = name === 'bash' ? textOr(args.command, '') : '';
    this.calls.set(id, { text: shorten(`${name} ${short}`, MAX_CALL), command, state: 'stopped' });
  }

  /** A call that ends only because the agent is being stopped may have taken effect or not. */
  end(
    id: string,
    name: string,
    outcome: { result: AgentToolResult; isError: boolean },
    isStopped: boolean,
  ): void {
    const call = this.calls.get(id);
    const isFailure = hasFailed(outcome);
    if (call && !isStopped) call.state = isFailure ? 'failed' : undefined;
    const output = !isFailure && WRITING_TOOLS.includes(name) && outputOf(textOfMessage(outcome.result));
    if (output) this.outputs.add(output);
    // Only the command tells which files it has made.
    if (call?.command && !isStopped && !isFailure && !onlyReads(call.command)) this.outputs.add(call.text);
  }

  /**
   * What was done and what was not, so that nothing is done twice. One text with a line for each call: a result that is
   * too long loses the middle of its long texts, but of many short ones it would lose whole reports.
   */
  listCalls(): string {
    return Array.from(this.calls.values(), ({ text, state }) => (state ? `${text} (${state})` : text)).join(
      '\n',
    );
  }

  /** The files and canvases that were made or changed, and the commands that may have done so. */
  listOutputs(): string[] {
    return [...this.outputs];
  }
}

/** The file or canvas that the result of a tool names. */
function outputOf(result: string): string {
  const { publishedPath, path, filePath, identifier } = parseRecord(result) ?? {};
  const file = [publishedPath, path, filePath].find((place) => typeof place === 'string');
  const canvas = textOr(identifier, '');
  return textOr(file, canvas && `canvas ${canvas}`);
}
