import { randomUUID } from 'node:crypto';

import { splitAtClosingTag } from '../../shared/closing-think-tag';
import { FAILURES, textOf } from '../../shared/failures';
import { isRecord, numberOr, textOr } from '../../shared/values';
import { messageIn } from '../http';
import { parseArguments } from './arguments';
import { refusalError } from './busy';
import {
  NO_USAGE,
  type AssistantMessage,
  type Message,
  type ThinkingBlock,
  type ToolCallBlock,
  type Usage,
} from './messages';
import { endpointOf, type ModelContext, type ModelRecord } from './model';
import { dialectOf, rememberDialect } from './request';
import { ThinkTags } from './think-tags';
import { toolNameOf } from './wire-tools';

/** What was added to a streaming answer. `partial` is the answer so far: the same object each time, which grows. */
export type AnswerDelta =
  | { type: 'text_delta' | 'thinking_delta'; delta: string; partial: AssistantMessage }
  | { type: 'toolcall_start'; toolCall: ToolCallBlock; partial: AssistantMessage }
  | { type: 'toolcall_delta'; toolCall: ToolCallBlock; delta: string; partial: AssistantMessage };

/** A tool call that is still streaming, with the id and the index by which the endpoint refers to it. */
interface OpenCall {
  block: ToolCallBlock;
  wireId: string;
  index: unknown;
}

/** The finish reasons of complete answers and of those that were cut off, with the words of single vendors. */
const COMPLETE = [
  'stop',
  'tool_calls',
  'function_call',
  'eos',
  'eos_token',
  'end_turn',
  'stop_sequence',
  'STOP',
];
const CUT_OFF = ['length', 'model_length', 'max_tokens', 'MAX_TOKENS'];

/** An answer with nothing in it yet. */
export function emptyAnswer(model: ModelRecord): AssistantMessage {
  const { api, provider, id } = model;
  return {
    role: 'assistant',
    content: [],
    api,
    provider,
    model: id,
    endpoint: endpointOf(model),
    stopReason: 'stop',
    timestamp: Date.now(),
  };
}

/** Assembles an answer from what an endpoint sends: the chunks of a stream, or one whole reply. */
export class AnswerBuilder {
  readonly message: AssistantMessage;
  /** Empty until the model has finished; a stream that ends without it was cut off. */
  finishReason = '';
  readonly #context: ModelContext;
  readonly #takenIds: Set<string>;
  readonly #calls: OpenCall[] = [];
  readonly #sealedReasoning: unknown[] = [];
  readonly #tags: ThinkTags;
  #isStream = false;

  constructor(
    private readonly model: ModelRecord,
    context: ModelContext,
    takenIds = new Set<string>(),
  ) {
    this.#tags = new ThinkTags(dialectOf(model).beginsInThought);
    this.message = emptyAnswer(model);
    this.#context = context;
    this.#takenIds = takenIds;
  }

  add(chunk: unknown): AnswerDelta[] {
    if (!isRecord(chunk)) return [];
    const refusal = chunk.error || refusalIn(chunk.base_resp);
    if (refusal) throw reportedError(refusal);
    const choice: unknown = Array.isArray(chunk.choices) ? chunk.choices[0] : undefined;
    if (isRecord(chunk.usage)) this.message.usage = usageOf(chunk.usage);
    if (!isRecord(choice)) return []; // the usage may come in a chunk of its own
    if (isRecord(choice.usage)) this.message.usage = usageOf(choice.usage);
    this.finishReason = textOr(choice.finish_reason, '') || this.finishReason;
    if (!choice.delta && choice.message) this.finishReason ||= 'stop'; // a whole reply may give no reason
    // Some streams end with the whole answer once more.
    const piece = choice.delta ?? (this.#isStream ? undefined : choice.message);
    this.#isStream ||= isRecord(choice.delta);
    if (!isRecord(piece)) return [];
    return [
      ...this.#addThinking(piece),
      ...this.#addContent(piece.content || piece.refusal),
      ...(Array.isArray(piece.tool_calls) ? piece.tool_calls.filter(isRecord) : []).flatMap((call) =>
        this.#addToCall(call),
      ),
    ];
  }

  /** Adds what was held back because it could have been the beginning of a tag. To be called when a stream has ended. */
  release(): AnswerDelta[] {
    const deltas = this.#releaseHeld();
    // A model that forgets the closing tag has given its answer in there.
    return this.#tags.isInside ? [...deltas, ...this.#takeReasoningAsAnswer()] : deltas;
  }

  finish(): AssistantMessage {
    const isCutOff = CUT_OFF.includes(this.finishReason);
    if (this.finishReason && !isCutOff && !COMPLETE.includes(this.finishReason)) {
      return this.breakOff('error', textOf(FAILURES.endedByProvider, { reason: this.finishReason }));
    }
    this.#settle();
    if (this.#calls.length > 0) this.message.stopReason = 'toolUse';
    else if (isCutOff) this.message.stopReason = 'length';
    return this.message;
  }

  /** Ends an incomplete answer with an error and keeps its content so far. */
  breakOff(stopReason: 'error' | 'aborted', errorMessage: string): AssistantMessage {
    this.#settle();
    return Object.assign(this.message, { stopReason, errorMessage });
  }

  /** Adds a text, or the list of texts and reasoning that some endpoints send in its place. */
  #addContent(content: unknown): AnswerDelta[] {
    if (Array.isArray(content)) return content.flatMap((part: unknown) => this.#addContent(part));
    if (isRecord(content)) {
      const { type, text, thinking } = content;
      return type === 'thinking' ? this.#addReasoning(textIn(thinking)) : this.#addContent(text);
    }
    if (typeof content !== 'string') return [];
    const { thinking, text } = this.#tags.split(content);
    return [...this.#addReasoning(thinking, 'think tags'), ...this.#addText(text)];
  }

  #addText(delta: string): AnswerDelta[] {
    if (!delta) return [];
    const last = this.message.content.at(-1);
    if (last?.type === 'text') last.text += delta;
    else this.message.content.push({ type: 'text', text: delta });
    return [{ type: 'text_delta', delta, partial: this.message }];
  }

  #addThinking(piece: Record<string, unknown>): AnswerDelta[] {
    if (Array.isArray(piece.reasoning_details)) {
      this.#sealedReasoning.push(...piece.reasoning_details.filter((part) => isRecord(part) && part.data));
    }
    const wanted = textOr(piece.reasoning_content, '');
    if (wanted || piece.reasoning) this.#tags.isOpen = false; // the endpoint separates the reasoning itself now
    return wanted
      ? this.#addReasoning(wanted, 'reasoning_content')
      : this.#addReasoning(textOr(piece.reasoning, ''));
  }

  #addReasoning(delta: string, returnAs?: ThinkingBlock['returnAs']): AnswerDelta[] {
    if (!delta) return [];
    const last = this.message.content.at(-1);
    if (last?.type === 'thinking') last.thinking += delta;
    else {
      this.message.content.push({ type: 'thinking', thinking: delta, ...(returnAs && { returnAs }) });
    }
    return [{ type: 'thinking_delta', delta, partial: this.message }];
  }

  #addToCall(piece: Record<string, unknown>): AnswerDelta[] {
    const { name, arguments: added } = isRecord(piece.function) ? piece.function : {};
    const deltas: AnswerDelta[] = [];
    let call = this.#callFor(piece, textOr(name, ''));
    if (!call) {
      call = this.#openCall(piece, textOr(name, ''));
      deltas.push({ type: 'toolcall_start', toolCall: call.block, partial: this.message });
    }
    if (piece.extra_content) call.block.sealed = { ...call.block.sealed, extra_content: piece.extra_content };
    const delta = isRecord(added) ? JSON.stringify(added) : textOr(added, '');
    if (delta) {
      call.block.partialArgs += delta;
      deltas.push({ type: 'toolcall_delta', toolCall: call.block, delta, partial: this.message });
    }
    return deltas;
  }

  /**
   * Finds the tool call that a streamed piece continues. Endpoints differ: the index may be missing, or the same for
   * all calls; the id may come with the first piece only, or be a new one each time. A name with a new id always begins
   * a call.
   */
  #callFor(piece: Record<string, unknown>, name: string): OpenCall | undefined {
    const { id, index } = piece;
    const last = this.#calls.findLast((call) => index === undefined || call.index === index);
    if (!last || !name) return last;
    return (id ? id === last.wireId : index !== undefined) ? last : undefined;
  }

  #openCall(piece: Record<string, unknown>, name: string): OpenCall {
    const wireId = textOr(piece.id, '');
    const isFree = wireId !== '' && !this.#isTaken(wireId);
    const id = isFree ? wireId : `call_${randomUUID().replaceAll('-', '')}`;
    this.#takenIds.add(id);
    const block: ToolCallBlock = {
      type: 'toolCall',
      id,
      name: toolNameOf(name, this.#context.tools),
      arguments: {},
      partialArgs: '',
      ...(wireId && !isFree && { sealed: { id: wireId } }),
    };
    const call = { block, wireId, index: piece.index };
    this.#calls.push(call);
    this.message.content.push(block);
    return call;
  }

  /** Whether a call id is used already: some endpoints restart their ids in every answer, or in every conversation. */
  #isTaken(id: string): boolean {
    const holds = ({ content }: Message) =>
      Array.isArray(content) && content.some((block) => block.type === 'toolCall' && block.id === id);
    return this.#takenIds.has(id) || this.#context.messages.some(holds);
  }

  #releaseHeld(): AnswerDelta[] {
    const { thinking, text } = this.#tags.end();
    return [...this.#addReasoning(thinking, 'think tags'), ...this.#addText(text)];
  }

  /** Unless something else has come, or the answer was cut off. */
  #takeReasoningAsAnswer(): AnswerDelta[] {
    const [only, ...others] = this.message.content;
    if (!COMPLETE.includes(this.finishReason) || others.length > 0 || only?.type !== 'thinking') return [];
    if (this.#tags.hasNoTag) rememberDialect(this.model, { beginsInThought: false });
    this.message.content.pop();
    return this.#addText(only.thinking);
  }

  /** Completes what could not be parsed before the end. */
  #settle(): void {
    this.#releaseHeld();
    if (this.#tags.hasNoTag) this.#takeReasoningAsAnswer();
    this.#separateReasoning();
    for (const { block } of this.#calls) {
      const parsed = parseArguments(block.partialArgs);
      if (!parsed) continue;
      block.arguments = parsed;
      delete block.partialArgs;
    }
    const [first] = this.#calls;
    if (first && this.#sealedReasoning.length > 0) {
      first.block.sealed = { ...first.block.sealed, reasoning_details: this.#sealedReasoning };
    }
  }

  /** That the answer began in the middle of its reasoning is known only now: until here it was streamed as text. */
  #separateReasoning(): void {
    const { content } = this.message;
    const parts = content[0]?.type === 'text' ? splitAtClosingTag(content[0].text) : undefined;
    if (!parts) return;
    rememberDialect(this.model, { beginsInThought: true });
    const { thinking, text } = parts;
    content.splice(0, 1, { type: 'thinking', thinking, returnAs: 'think tags' });
    if (text) content.splice(1, 0, { type: 'text', text });
  }
}

/** The text in a text, or in a list of text blocks. */
function textIn(value: unknown): string {
  if (Array.isArray(value)) return value.map(textIn).join('');
  return isRecord(value) ? textIn(value.text) : textOr(value, '');
}

/** Some services answer every request with the status 200, and tell here how it went. */
const refusalIn = (status: unknown): object | undefined =>
  isRecord(status) && status.status_code
    ? { code: status.status_code, message: status.status_msg }
    : undefined;

function reportedError(error: unknown): Error {
  const text = JSON.stringify(error);
  const { code, status } = isRecord(error) ? error : {};
  const told = textOf(FAILURES.endpointError, { reason: messageIn(error) ?? text });
  return refusalError(told, code ?? status, text);
}

function usageOf(usage: Record<string, unknown>): Usage {
  const prompt = isRecord(usage.prompt_tokens_details) ? usage.prompt_tokens_details : {};
  const firstNumber = (...counts: unknown[]) => counts.map((count) => numberOr(count, 0)).find(Boolean) ?? 0;
  const cacheRead = firstNumber(
    prompt.cached_tokens,
    usage.prompt_cache_hit_tokens,
    usage.cached_tokens,
    usage.cache_read_input_tokens,
  );
  const cacheWrite = firstNumber(
    prompt.cache_write_tokens,
    prompt.cached_creation_tokens,
    usage.cache_creation_input_tokens,
  );
  const output = numberOr(usage.completion_tokens, 0);
  const counted = numberOr(usage.prompt_tokens, 0);
  // More tokens of the cache than in the whole prompt mean that the service counts them apart.
  const isCacheApart = Math.max(cacheRead, cacheWrite) > counted;
  const input = isCacheApart ? counted + cacheRead + cacheWrite : counted;
  const total = numberOr(usage.total_tokens, 0);
  const totalTokens = isCacheApart ? Math.max(total, input + output) : total || input + output;
  return { ...NO_USAGE, input, output, cacheRead, cacheWrite, totalTokens };
}
