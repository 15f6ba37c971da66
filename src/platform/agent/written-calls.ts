import { randomLetters } from '../../shared/random-letters';
import { isRecord, textOr } from '../../shared/values';
import { parseArguments, type AssistantMessage, type ToolCallBlock } from '../llm';
import { findTool } from './known-names';
import type { AgentTool } from './tool';

type Tools = readonly Pick<AgentTool, 'name'>[];

/** In code, in a quotation and behind a quote, a call is only an example. Code that never ends goes on to the end. */
const EXAMPLE = /(`+)[^]*?(?:\1|$)|(?:^|\n) *>.*|["'“„«「]<tool_call>/.source;
const CALL = new RegExp(`${EXAMPLE}|<tool_call>([^]*?)</tool_call>`, 'g');
const MARK_OR_EXAMPLE = new RegExp(`${EXAMPLE}|<tool_call>`, 'g');
/** The end of a text, or the mark of a call that has begun there. */
const END = /(?:<(?:t[ol_ca]{0,8})?)?$/;
/** A whole answer that may become the JSON of a call: any other JSON is shown as soon as that is certain. */
const JSON_BEGINNING = /^\s*(?:$|\{[^]{0,99}(?:$|"(?:arguments|parameters)"))/;
/** What is held back for longer is a call, and need not be searched any more. */
const LONGEST_DOUBT = 200;
const PARAMETER = /<parameter=([^\s>]+)>([^]*?)<\/parameter>(?=\s*<(?:parameter=|\/function>))/g;

/**
 * The tool calls that a model has written as text, because its server passes them on like that, and the text before them. What
 * stands behind them is left out: without their results it can only be invented.
 */
export function findWrittenCalls(
  answer: string,
  tools: Tools,
): { text: string; calls: ToolCallBlock[] } | undefined {
  const whole = answer.trimStart().startsWith('{') ? readJson(answer) : undefined;
  if (whole && findTool(whole.name, tools)) return { text: '', calls: [whole] };
  const calls: ToolCallBlock[] = [];
  let [start, end] = [0, 0];
  for (const { 0: found, 2: body, index } of answer.matchAll(CALL)) {
    const call = body === undefined ? undefined : (readJson(body) ?? readTags(body) ?? readBroken(body));
    if (!call || !findTool(call.name, tools)) continue;
    if (calls.length === 0) start = index;
    else if (answer.slice(end, index).trim()) break;
    calls.push(call);
    end = index + found.length;
  }
  return calls.length > 0 ? { text: answer.slice(0, start).trimEnd(), calls } : undefined;
}

/** Puts real calls in the place of written ones. Returns whether there are any. */
export function takeWrittenCalls(message: AssistantMessage, tools: Tools): boolean {
  let isWritten = false;
  message.content = message.content.flatMap((block): AssistantMessage['content'] => {
    const found = block.type === 'text' ? findWrittenCalls(block.text, tools) : undefined;
    if (!found) return [block];
    isWritten = true;
    return found.text ? [{ type: 'text', text: found.text }, ...found.calls] : found.calls;
  });
  if (isWritten && !message.errorMessage) message.stopReason = 'toolUse';
  return isWritten;
}

/** The chat templates of some models refuse ids of any other length. */
const callOf = (name: string, args: Record<string, unknown>): ToolCallBlock => ({
  type: 'toolCall',
  id: randomLetters(9),
  name,
  arguments: args,
});

/** `{"name": …, "arguments": {…}}` */
function readJson(text: string): ToolCallBlock | undefined {
  const { name, arguments: sent, parameters = sent } = parseArguments(text) ?? {};
  const args = typeof parameters === 'string' ? parseArguments(parameters) : parameters;
  return isRecord(args) ? callOf(textOr(name, ''), args) : undefined;
}

/** `<function=…>`, with a `<parameter=…>` for each argument. */
function readTags(text: string): ToolCallBlock | undefined {
  const [, name] = /^\s*<function=([^\s>]+)>/.exec(text) ?? [];
  const args = Array.from(text.matchAll(PARAMETER), ([, key, value = '']) => [
    key,
    value.replace(/^\n|\n$/g, ''),
  ]);
  return name === undefined ? undefined : callOf(name, Object.fromEntries(args));
}

/** The call fails, and the model reads what is wrong with its JSON. */
function readBroken(text: string): ToolCallBlock {
  const [, name = ''] = /"name"\s*:\s*"([^"]+)"/.exec(text) ?? [];
  return { ...callOf(name, {}), partialArgs: text.trim() };
}

/** Holds back the end of a streamed text from where a written call may begin, so that nobody sees one that will be made. */
export class CallFilter {
  #shown = '';
  #held = '';

  constructor(private readonly tools: Tools) {}

  /** Returns what can be shown now. */
  add(delta: string): string {
    const isCall = this.#held.length > LONGEST_DOUBT;
    this.#held += delta;
    const end = isCall ? 0 : this.#endOfPlainText();
    const plain = this.#held.slice(0, end);
    this.#held = this.#held.slice(end);
    this.#shown += plain;
    return plain;
  }

  /** Returns what is left to show at the end of a text. The next one begins anew. */
  release(): string {
    const [shown, text] = [this.#shown.length, this.#shown + this.#held];
    this.#shown = this.#held = '';
    return (findWrittenCalls(text, this.tools)?.text ?? text).slice(shown);
  }

  #endOfPlainText(): number {
    if (!this.#shown && JSON_BEGINNING.test(this.#held)) return 0;
    const end = this.#held.search(END);
    if (!this.#held.includes('<tool_call>')) return end; // to search a long text at each piece of it would be slow
    for (const { 0: found, index } of (this.#shown + this.#held).matchAll(MARK_OR_EXAMPLE)) {
      if (found === '<tool_call>') return index - this.#shown.length;
    }
    return end;
  }
}
