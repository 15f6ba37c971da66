import { isRecord, textOr } from '../../shared/values';
import { parseArguments } from '../llm';

/** A tool call that a model has written as text instead of sending it as one. */
export interface WrittenCall {
  name: string;
  arguments: Record<string, unknown>;
  /** The raw text where it could not be read. */
  partialArgs?: string;
}

export interface WrittenCalls {
  /** The text before the calls. */
  text: string;
  calls: WrittenCall[];
  /** Whether they begin with a mark of calls, and not only look like one. */
  isMarked: boolean;
  /** Whether anything stands behind them, such as the results that a small model invents. */
  hasMore: boolean;
}

/**
 * The marks that the model families put before their calls, e.g. "<tool_call>", "[TOOL_CALLS]" or "<|python_tag|>". Servers
 * without a parser for the model pass them on as text. `holdsCall` has to know each of them. A name behind "[TOOL_CALLS]" follows
 * without a blank; otherwise each "[INFO] Started {…}" of a log would be like a call.
 */
const BEGINNING = [
  String.raw`<\/?(?:[a-z]+:)?(?:tool_calls?|function_calls)>`,
  String.raw`\[\/?TOOL_CALLS\](?!\s+\w)`,
  String.raw`<\|\/?(?:python_tag|tool_calls?(?:_section|_argument)?(?:_begin|_end)?)\|>`,
  String.raw`<｜tool▁calls?▁(?:begin|end)｜>`,
  String.raw`<\|channel\|>commentary to=`,
].join('|');
const OPENING = new RegExp(`(?:${BEGINNING})|<function=|<invoke name=`, 'g');
/** Those and what else may stand between the parts of a call, and behind it. */
const MARK = [
  BEGINNING,
  String.raw`\[\/?ARGS\]|\[CALL_ID\]\w+`,
  String.raw`<\|(?:eom_id|eot_id|call)\|>`,
  String.raw`<｜tool▁sep｜>`,
  String.raw`(?:<\|constrain\|>\s*json)?<\|message\|>`,
].join('|');
/** What a mark may begin with, while its rest is still to come. */
const BEGUN_MARK =
  /(?:<[^\s<>]{0,40}|\[[A-Z_]{0,11}|<invoke [name]{0,4}|<\|channel\|>[a-z]{0,10}(?: [to]{0,2})?)$/;

const MARKS = new RegExp(`(?:\\s|${MARK})*`, 'y');
const NAME = /(?:function(?:\s|<｜tool▁sep｜>)+)?(?:functions\.)?([\w.-]+)(?::\d+)?/y;
const TAG = /<(?:function=|invoke name=)"?([^\s">]+)"?>([^]*?)<\/(?:function|invoke)>/y;
const PARAMETER =
  /<parameter(?:=| name=)"?([^\s">]+)"?[^>]*>([^]*?)<\/parameter>(?=\s*(?:<parameter|$))|<arg_key>([^]*?)<\/arg_key>\s*<arg_value>([^]*?)<\/arg_value>(?=\s*(?:<arg_key>|$))/g;
const PAIRS = /(?:\s*<arg_key>[^]*?<\/arg_key>\s*<arg_value>[^]*?<\/arg_value>)+/y;

const CALL_BEGINNING = /[\w.:-]*\s*(?:[{[<(`]|$)/y;

/** Whether a text that may have been cut off begins with a marked call, and does not only speak of the mark. */
export const beginsMarkedCall = (text: string): boolean =>
  text.search(OPENING) === 0 && beginningOfCall(text) !== undefined;

/** What stands behind the mark, up to the first bracket; without one where the text ends before it. */
const beginningOfCall = (text: string): string | undefined =>
  matchAt(CALL_BEGINNING, text, skip(MARKS, text, 0))?.[0];

/** Limits the time for a long text that is full of them. */
const MAX_MARKS = 100;

type IsTool = (name: string) => boolean;

/**
 * The first calls of an answer that stand together. Undefined when there are none, or only quoted ones. A marked call of an
 * unknown tool, or one that cannot be read, comes alone: the model has to correct it first.
 */
export function findWrittenCalls(answer: string, isTool: IsTool): WrittenCalls | undefined {
  for (const { index } of [...answer.matchAll(OPENING)].slice(0, MAX_MARKS)) {
    const text = answer.slice(0, index);
    if (isQuoted(text)) continue;
    const rest = answer.slice(index);
    const isInSentence = IN_SENTENCE.test(text);
    const found = readCalls(rest, isTool) ?? (isInSentence ? undefined : readWrongCall(rest));
    if (found?.hasMore && isInSentence) return undefined;
    if (found) return { text: text.trimEnd(), isMarked: true, ...found };
  }
  const found = /^\s*[{[]/.test(answer) ? readCalls(answer, isTool) : undefined;
  return found && { text: '', isMarked: false, ...found };
}

/** The end of words that go on with a call, as in "I make files with <function=…>…</function>." */
const IN_SENTENCE = /[\p{L}\p{N},;][^\S\n]*$/u;

/** Whether what follows stands in a code block, in code within a line, in a table, or in a quotation. */
function isQuoted(text: string): boolean {
  const line = text.slice(text.lastIndexOf('\n') + 1);
  return /^(?: {4}|\t|\s*[>|])|(?:^|[\s(])["'“„«‹「]$/.test(line) || isInCode(line) || isInBlock(text);
}

const FENCE = /^[ \t]*(?:(?:[-*+]|\d+[.)])[ \t]+)?(`{3,}|~{3,})([^`\n]*)$/gm;

/** Models often put a block into another one with a fence of the same length, so one that names a language opens it as well. */
function isInBlock(text: string): boolean {
  const open: string[] = [];
  for (const [, fence = '', language = ''] of text.matchAll(FENCE)) {
    const last = open.at(-1);
    if (!last || language.trim()) open.push(fence);
    else if (fence.startsWith(last)) open.pop();
  }
  return open.length > 0;
}

function isInCode(line: string): boolean {
  let open = '';
  for (const [ticks] of line.matchAll(/`+/g)) {
    if (!open) open = ticks;
    else if (open === ticks) open = '';
  }
  return open !== '';
}

/**
 * The beginning of an answer that may be a call without a mark: JSON with the fields of one. It is certain from the field with
 * the arguments on, which the group holds; any other field belongs to JSON that the person has asked for.
 */
const BEGUN_JSON_CALL =
  /^\s*(?:\[\s*)?(?:$|\{\s*(?:"(?:name|type|id)"\s*(?:$|:\s*(?:$|"[\w.:-]*(?:$|"\s*)|\w+\s*)(?:$|,\s*)))*(?:$|"\w*$|"(function|arguments|parameters)"))/;

/** Holds back the end of a streamed text from where a written call may begin, so that nobody sees one that will be made. */
export class CallFilter {
  /** Read only where a call may begin: joining a long text at every piece of it would be slow. */
  #shown = '';
  #held = '';
  #isInCall = false;

  /** Returns what can be shown now. */
  add(delta: string): string {
    this.#held += delta;
    const end = this.#isInCall ? 0 : this.#endOfPlainText(this.#held);
    const plain = this.#held.slice(0, end);
    this.#held = this.#held.slice(end);
    this.#shown += plain;
    return plain;
  }

  /** What was held back. The next text begins anew. */
  release(): string {
    const held = this.#held;
    this.#shown = this.#held = '';
    this.#isInCall = false;
    return held;
  }

  #endOfPlainText(text: string): number {
    const json = this.#shown ? null : BEGUN_JSON_CALL.exec(text);
    if (json) {
      this.#isInCall = json[1] !== undefined;
      return 0;
    }
    for (const { index } of text.matchAll(OPENING)) {
      const begun = beginningOfCall(text.slice(index));
      if (begun === undefined || isQuoted(this.#shown + text.slice(0, index))) continue;
      this.#isInCall = /[{[<(`]$/.test(begun);
      return index;
    }
    return BEGUN_MARK.exec(text)?.index ?? text.length;
  }
}

/** The calls with which a text begins. */
function readCalls(text: string, isTool: IsTool): Pick<WrittenCalls, 'calls' | 'hasMore'> | undefined {
  const calls: WrittenCall[] = [];
  let at = skip(MARKS, text, 0);
  while (at < text.length) {
    const found = readTag(text, at) ?? readJsonCalls(text, at) ?? readNamedCall(text, at);
    if (!found?.calls.every(({ name }) => isTool(name))) break;
    calls.push(...found.calls);
    at = skip(MARKS, text, found.end);
    if (text[at] === ';' || text[at] === ',') at = skip(MARKS, text, at + 1);
  }
  return calls.length > 0 ? { calls, hasMore: at < text.length } : undefined;
}

/** What begins so has arguments or is closed. Other texts only speak of calls. */
const WRONG_CALL = [
  /[[\s]*\{[^]{0,60}?["']name["']\s*:\s*["']?([\w.-]+)/y,
  /<(?:function=|invoke name=)"?([^\s">]+)"?>(?=\s*(?:\{|<parameter)|[^]*?<\/(?:function|invoke)>)/y,
  new RegExp(`${NAME.source}(?:\\s|${MARK})*(?:\`\`\`(?:json)?\\s*)?(?:[{(]|<arg_key>)`, 'y'),
];
const END = new RegExp(`(?:<\\/(?:function|invoke)>|${MARK})(?:\\s|<\\/(?:function|invoke)>|${MARK})*`);

/** The call with which a text begins, of an unknown tool or with arguments that cannot be read. */
function readWrongCall(text: string): Pick<WrittenCalls, 'calls' | 'hasMore'> | undefined {
  const unknown = readCalls(text, () => true);
  if (unknown) return { ...unknown, calls: unknown.calls.slice(0, 1) };
  const call = text.slice(skip(MARKS, text, 0));
  const name = WRONG_CALL.map((pattern) => matchAt(pattern, call, 0)?.[1]).find(Boolean);
  if (!name) return undefined;
  const args = call.slice(Math.max(call.search(/[{[]/), 0));
  const [partialArgs = '', ...more] = args.split(END);
  return { calls: [{ name, arguments: {}, partialArgs }], hasMore: more.join('') !== '' };
}

interface Found {
  calls: WrittenCall[];
  end: number;
}

/** `<function=NAME>…</function>`, with JSON or a tag for each argument. */
function readTag(text: string, at: number): Found | undefined {
  const [, name, body = ''] = matchAt(TAG, text, at) ?? [];
  if (!name) return undefined;
  const args = /^\s*\{/.test(body) ? parseArguments(body) : readParameters(body);
  return args && { calls: [{ name, arguments: args }], end: TAG.lastIndex };
}

/** `{"name": NAME, "arguments": {…}}`, or a list of these. */
function readJsonCalls(text: string, at: number): Found | undefined {
  const end = endOfJson(text, at);
  const wrapped = end === undefined ? undefined : parseArguments(`{"calls":${text.slice(at, end)}}`);
  const calls = [wrapped?.calls].flat().map(asCall);
  return end !== undefined && calls.length > 0 && calls.every((call) => call !== undefined)
    ? { calls, end }
    : undefined;
}

/** `NAME {…}`, or `NAME` with a pair of tags for each argument. */
function readNamedCall(text: string, at: number): Found | undefined {
  const [, name] = matchAt(NAME, text, at) ?? [];
  if (!name) return undefined;
  const start = skip(MARKS, text, NAME.lastIndex);
  const pairs = readParameters(matchAt(PAIRS, text, start)?.[0] ?? '-');
  if (pairs) {
    const end = PAIRS.lastIndex;
    const isCutOff = matchAt(/\s*<arg/y, text, end) !== null;
    return isCutOff ? undefined : { calls: [{ name, arguments: pairs }], end };
  }
  const fence = matchAt(/```(?:json)?\s*/y, text, start)?.[0] ?? '';
  const jsonStart = start + fence.length;
  const end = endOfJson(text, jsonStart);
  const args = end === undefined ? undefined : parseArguments(text.slice(jsonStart, end));
  if (!args || end === undefined) return undefined;
  return { calls: [{ name, arguments: args }], end: fence ? skip(/\s*```/y, text, end) : end };
}

function asCall(value: unknown): WrittenCall | undefined {
  if (!isRecord(value)) return undefined;
  const { type: _type, id: _id, ...call } = isRecord(value.function) ? value.function : value;
  const { name, arguments: args, parameters, ...others } = call;
  const given = args ?? parameters;
  const parsed = typeof given === 'string' ? parseArguments(given) : given;
  const isCall = textOr(name, '') !== '' && isRecord(parsed) && Object.keys(others).length === 0;
  return isCall ? { name: String(name), arguments: parsed } : undefined;
}

/** Undefined when there is anything else, as an argument that was cut off. */
function readParameters(body: string): Record<string, unknown> | undefined {
  if (body.replace(PARAMETER, '').trim()) return undefined;
  const pairs = Array.from(body.matchAll(PARAMETER), ([, name, value, key, other]) => [
    (name ?? key ?? '').trim(),
    (value ?? other ?? '').replace(/^\n|\n$/g, ''),
  ]);
  return Object.fromEntries(pairs);
}

/** Where the JSON object or list that begins here ends; undefined when it was cut off. */
function endOfJson(text: string, start: number): number | undefined {
  if (!/[{[]/.test(text.charAt(start))) return undefined;
  const piece = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)|[{}[\]]/g;
  piece.lastIndex = start;
  let depth = 0;
  for (let match = piece.exec(text); match; match = piece.exec(text)) {
    if (match[0] === '{' || match[0] === '[') depth++;
    if (match[0] === '}' || match[0] === ']') depth--;
    if (depth === 0) return piece.lastIndex;
  }
  return undefined;
}

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

const skip = (pattern: RegExp, text: string, at: number): number =>
  at + (matchAt(pattern, text, at)?.[0].length ?? 0);
