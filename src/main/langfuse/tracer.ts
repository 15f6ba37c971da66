/*
 * Turns the course of one model operation into events for the Langfuse server. Creating a trace
 * emits its first event; then `startGeneration` has to come before turns and tool calls, since
 * they hang under the generation. Texts, tokens and counts are only collected in the object and go
 * out when something ends. Either `endGeneration` and `endTrace` finish the work, or `fail` closes
 * all that is still open. Every event passes through `emit`, which hands it to `push`, or drops it
 * while tracing is disabled.
 */
import type { Usage } from '../../platform/llm';
import { randomLetters } from '../../shared/random-letters';
import { messageOf } from '../../shared/values';
import type { LangfuseEvent } from './types';

type Fields = Record<string, unknown>;

export interface LangfuseTraceOptions {
  /** When false, no event is emitted. */
  enabled: boolean;
  /** Called with each event; must not block. */
  push: (event: LangfuseEvent) => void;
  name: string;
  /**
   * `llm.chat` if absent.
   */
  generationName?: string;
  model: string;
  /** The endpoint. */
  provider: string;
  userId?: string;
  sessionId?: string;
  /**
   * `production` if absent; it goes into the body of every event.
   */
  environment?: string;
  /**
   * Added to the model and provider in the metadata of the trace, and wins where names are equal.
   */
  metadata?: Fields;
  /**
   * Sent only with the first event of the trace.
   */
  input?: unknown;
  now?: () => Date;
  /** Generates an id with the given prefix. */
  id?: (prefix: string) => string;
}

/**
 * What has to be remembered to close a span: the update carries the same id and name, and the
 * start in milliseconds gives the duration.
 */
interface OpenSpan {
  id: string;
  name: string;
  startedAt: number;
}

interface ReasoningSpan extends OpenSpan {
  /**
   * The reasoning of this turn alone, while the trace collects that of all turns.
   */
  text: string;
  turnNumber: number;
}

/** With the field names of the server. */
const NO_TOKENS = { input: 0, output: 0, total: 0, cacheRead: 0, cacheWrite: 0 };

/**
 * The random letters keep ids apart that are made in the same millisecond.
 */
export const defaultId = (prefix: string): string => `${prefix}-${Date.now()}-${randomLetters(7)}`;

/** Starts a trace with explicit options; `openTrace` takes them from the settings. */
export const createLangfuseTrace = (options: LangfuseTraceOptions): LangfuseTrace =>
  new LangfuseTrace(options);

/**
 * One traced operation: the trace, under it the model's work as one "generation", and under that a span for each turn
 * and each tool call. Every change becomes one event.
 */
export class LangfuseTrace {
  readonly traceId: string;
  /**
   * Absent until the generation starts, and for good while tracing is disabled. Turns and tool
   * calls check it before they open a span.
   */
  private generationId: string | undefined;
  private generationStartedAt = 0;
  /**
   * The answer of all turns together, which becomes the output of the generation.
   */
  private text = '';
  /**
   * Of all turns; only its length is reported.
   */
  private reasoning = '';
  private toolCallCount = 0;
  /** Absent while the endpoint has reported none. */
  private usageDetails?: typeof NO_TOKENS;
  /**
   * By tool call id, since several calls can be open at the same time.
   */
  private readonly activeTools = new Map<string, OpenSpan>();
  private activeReasoning: ReasoningSpan | undefined;
  /**
   * Lets only the first of `endGeneration` and `fail` emit the update.
   */
  private generationEnded = false;
  private traceEnded = false;
  private readonly newId: (prefix: string) => string;

  constructor(private readonly options: LangfuseTraceOptions) {
    // Has to be set before the first `emit`, which needs it for the id of the event.
    this.newId = options.id ?? defaultId;
    this.traceId = this.newId('trace');
    const { name, sessionId, userId, input } = options;
    this.emit('trace-create', {
      id: this.traceId,
      name,
      sessionId,
      userId,
      input,
      metadata: this.baseMetadata(),
    });
  }

  /** Only the first call opens the generation; the later ones belong to it. */
  startGeneration({
    input,
    modelParameters,
    metadata,
  }: { input?: unknown; modelParameters?: object; metadata?: Fields } = {}): string | undefined {
    // While tracing is disabled the id is never set, so this returns undefined.
    if (!this.options.enabled || this.generationId) return this.generationId;
    this.generationId = this.newId('gen');
    this.generationStartedAt = this.time();
    this.emit('generation-create', {
      id: this.generationId,
      name: this.generationName(),
      traceId: this.traceId,
      startTime: this.timestamp(),
      model: this.options.model,
      modelParameters,
      input,
      metadata: { provider: this.options.provider, ...metadata },
    });
    return this.generationId;
  }

  appendText(delta: string): void {
    // No event for each piece: the text goes out once, when the generation ends or fails.
    this.text += delta;
  }

  appendReasoning(delta: string): void {
    this.reasoning += delta;
    // Reasoning outside a turn still counts in the total length, but belongs to no span.
    if (this.activeReasoning) this.activeReasoning.text += delta;
  }

  /** Adds the tokens of one more model call to those of the generation. */
  addUsage(usage: Usage | undefined): void {
    if (!usage) return;
    // A copy, because the sums below would otherwise change the constant for all traces.
    const sum = (this.usageDetails ??= { ...NO_TOKENS });
    sum.input += usage.input;
    sum.output += usage.output;
    // A total of 0 is replaced by the sum: 10 in and 5 out give 15. Tokens of the cache are not
    // added to it.
    sum.total += usage.totalTokens || usage.input + usage.output;
    sum.cacheRead += usage.cacheRead;
    sum.cacheWrite += usage.cacheWrite;
  }

  startReasoningTurn(turnNumber: number): string | undefined {
    if (!this.generationId) return undefined;
    const span = this.openSpan('reasoning:turn', { turnNumber }, { type: 'reasoning' });
    this.activeReasoning = { ...span, text: '', turnNumber };
    return span.id;
  }

  endReasoningTurn(toolCallsInThisTurn = 0): void {
    const span = this.activeReasoning;
    if (!span) return;
    // Cleared first, so that a second call, or a later `fail`, does not close the same span again.
    this.activeReasoning = undefined;
    this.closeSpan(span, {
      output: { thinking: span.text, toolCallsInThisTurn },
      metadata: {
        duration: this.time() - span.startedAt,
        type: 'reasoning',
        turnNumber: span.turnNumber,
      },
    });
  }

  startToolCall(toolCallId: string, toolName: string, args: unknown): string | undefined {
    if (!this.generationId) return undefined;
    // Counts started calls, whether or not they ever end.
    this.toolCallCount += 1;
    const span = this.openSpan(`tool:${toolName}`, { toolCallId, args }, { toolCallId, toolName });
    this.activeTools.set(toolCallId, span);
    return span.id;
  }

  endToolCall(toolCallId: string, output: unknown, isError = false): void {
    const span = this.activeTools.get(toolCallId);
    // The id is unknown if the call began before the generation, or if it has already ended or
    // failed.
    if (!span) return;
    this.activeTools.delete(toolCallId);
    this.closeSpan(span, {
      output,
      level: isError ? 'ERROR' : 'DEFAULT',
      statusMessage: isError ? 'Tool execution failed' : undefined,
      metadata: { duration: this.time() - span.startedAt, toolCallId },
    });
  }

  /**
   * Without arguments it reports the collected text and tokens. Does nothing if no generation is
   * open.
   */
  endGeneration({
    output = this.chatOutput(),
    usageDetails = this.usageDetails,
    costDetails,
    metadata,
  }: { output?: unknown; usageDetails?: object; costDetails?: object; metadata?: Fields } = {}): void {
    const duration = this.time() - this.generationStartedAt;
    this.closeGeneration({
      output,
      usageDetails,
      costDetails,
      metadata: { provider: this.options.provider, duration, ...this.counts(), ...metadata },
    });
  }

  endTrace(output: unknown, metadata?: Fields): void {
    if (this.traceEnded) return;
    // Later entries win, so the caller can replace a count or the model name.
    this.closeTrace({ output, metadata: { ...this.baseMetadata(), ...this.counts(), ...metadata } });
  }

  /** Ends all open spans, the generation and the trace with an error. */
  fail(error: unknown): void {
    const statusMessage = messageOf(error);
    const failed = { level: 'ERROR', statusMessage };
    const reasoning = this.activeReasoning;
    this.activeReasoning = undefined;
    // Spans are closed before the generation, and that before the trace, so no parent ends before
    // its children.
    if (reasoning) {
      this.closeSpan(reasoning, {
        output: { thinking: reasoning.text },
        ...failed,
        metadata: { type: 'reasoning' },
      });
    }
    // A map keeps the order of insertion, so the calls are closed in the order in which they
    // started.
    for (const [toolCallId, span] of this.activeTools) {
      this.closeSpan(span, { ...failed, metadata: { toolCallId } });
    }
    this.activeTools.clear();
    // The text received before the failure is kept as output. If the generation never started or
    // has already ended, this emits nothing.
    this.closeGeneration({
      output: this.chatOutput(),
      usageDetails: this.usageDetails,
      ...failed,
      metadata: { provider: this.options.provider, ...this.counts() },
    });
    this.closeTrace({
      output: { text: this.text },
      ...failed,
      metadata: { ...this.baseMetadata(), ...this.counts() },
    });
  }

  /**
   * Emits the start of a span under the generation. The caller has to keep the result, as
   * `closeSpan` needs it.
   */
  private openSpan(name: string, input: Fields, metadata: Fields): OpenSpan {
    const span = { id: this.newId('span'), name, startedAt: this.time() };
    this.emit('span-create', {
      id: span.id,
      traceId: this.traceId,
      parentObservationId: this.generationId,
      name,
      startTime: this.timestamp(),
      input,
      metadata,
    });
    return span;
  }

  private closeSpan({ id, name }: OpenSpan, fields: Fields): void {
    // The given fields come last and could replace the ones before them, so callers pass only what
    // differs.
    this.emit('span-update', { id, traceId: this.traceId, name, endTime: this.timestamp(), ...fields });
  }

  private closeGeneration(fields: Fields): void {
    if (!this.generationId || this.generationEnded) return;
    this.generationEnded = true;
    this.emit('generation-update', {
      id: this.generationId,
      name: this.generationName(),
      traceId: this.traceId,
      model: this.options.model,
      endTime: this.timestamp(),
      ...fields,
    });
  }

  /** Updates the trace: the server expects `trace-create` again, with the same id. */
  private closeTrace(fields: Fields): void {
    // Makes a later `endTrace` do nothing, also after `fail`.
    this.traceEnded = true;
    this.emit('trace-create', { id: this.traceId, name: this.options.name, ...fields });
  }

  private emit(type: LangfuseEvent['type'], body: Fields): void {
    const { enabled, push, environment = 'production' } = this.options;
    if (!enabled) return;
    // The event has an id of its own, apart from the id of the trace or span in its body. The
    // environment comes last, so no field of the body can replace it.
    push({ id: this.newId('event'), type, timestamp: this.timestamp(), body: { ...body, environment } });
  }

  private generationName(): string {
    return this.options.generationName ?? 'llm.chat';
  }

  private baseMetadata(): Fields {
    const { model, provider, metadata } = this.options;
    return { model, provider, ...metadata };
  }

  private chatOutput(): Fields {
    return { role: 'assistant', content: this.text };
  }

  /**
   * Sums over the whole trace up to now: "hello" as the only text gives a `textLength` of 5.
   */
  private counts(): Fields {
    const { text, reasoning, toolCallCount } = this;
    return { textLength: text.length, reasoningLength: reasoning.length, toolCallCount };
  }

  private time(): number {
    // One source for both durations and timestamps, so a clock from the options controls them
    // together.
    return (this.options.now?.() ?? new Date()).getTime();
  }

  private timestamp(): string {
    return new Date(this.time()).toISOString();
  }
}
