import { randomUUID } from 'node:crypto';

import type { EventSink } from '../../../platform/desktop/types';
import type { ToolCallBlock } from '../../../platform/llm';
import { appendReasoningDelta, appendTextDelta } from '../../../shared/answer-parts';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { ChatMessage, MessagePart, ToolCallPart } from '../../../shared/types/messages';
import type { SnapshotUpdatePayload, StreamSource } from '../../../shared/types/stream-events';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { extractPathFromPartialArgs, isFileTool } from './tool-preview';

type Status = SnapshotUpdatePayload['status'];

/**
 * Streams the answer of a run to the windows, as deltas and as snapshots of the whole message. A window that follows
 * the run applies the deltas; the others show the snapshots. A snapshot is always sent after the delta that it
 * contains. During a run it contains the current turn only, because earlier turns are already in the session.
 */
export class LiveMessage {
  private fullText = '';
  /** Whether the newest part is text: the text of the next turn then has to start a new paragraph. */
  private endsInText = false;
  private seq = 0;
  /** Immutable, so that a comparison by reference tells whether the windows have the current parts. */
  private parts: MessagePart[] = [];
  private sent?: { parts: readonly MessagePart[]; status: Status };
  private readonly createdAt = Date.now();

  constructor(
    private readonly sender: EventSink,
    /** Empty for a run without a conversation, whose snapshots are not sent. */
    private readonly sessionId: string,
    private readonly id: string = randomUUID(),
    /** Whether a person can answer the questions of the agent. */
    private readonly canAsk = true,
  ) {}

  get text(): string {
    return this.fullText;
  }

  addText(delta: string): void {
    // An agent that pursues a goal answers several times without a tool call in between.
    const chunk = this.endsInText && this.parts.length === 0 ? `\n\n${delta}` : delta;
    this.endsInText = true;
    this.fullText += chunk;
    this.sender.send(IPC_CHANNELS.AI_STREAM_CHUNK, { ...this.nextSource(), chunk });
    this.sendGrown(appendTextDelta(this.parts, delta), delta);
  }

  addReasoning(chunk: string): void {
    this.endsInText = false;
    this.sender.send(IPC_CHANNELS.AI_STREAM_REASONING, { ...this.nextSource(), chunk });
    this.sendGrown(appendReasoningDelta(this.parts, chunk), chunk);
  }

  /** Shows a tool call while the model still streams its arguments; `added` is the newest piece of them. */
  prepareCall({ id: callId, name, partialArgs = '' }: ToolCallBlock, added = ''): void {
    const part = this.findCall(callId);
    if (!isFileTool(name)) return this.sendSnapshot(this.parts, 'streaming', '');
    if (!part) return this.updateCall({ callId, name, args: '{}', status: 'preparing' });

    // Parses only after a quote, because nothing else completes the path: parsing at every delta would be very slow for
    // arguments that contain a whole file.
    const path = part.args === '{}' && added.includes('"') ? extractPathFromPartialArgs(partialArgs) : null;
    const args = path === null ? part.args : JSON.stringify({ path, _partial: true });
    if (args !== '{}') this.updateCall({ callId, name, args, status: 'preparing' });
    else this.sendSnapshot(this.parts, 'streaming', '');
  }

  startCall(callId: string, name: string, args: string): void {
    this.updateCall({ callId, name, args, status: 'calling' });
  }

  endCall(callId: string, name: string, result: string, isError: boolean): void {
    const payload = { ...this.nextSource(), callId, name, result, isError };
    this.sender.send(IPC_CHANNELS.AI_STREAM_TOOL_RESULT, payload);
    const parts = this.parts.map((part) =>
      part.type === 'tool_call' && part.callId === callId
        ? { ...part, result, status: isError ? ('error' as const) : ('done' as const) }
        : part,
    );
    this.sendSnapshot(parts, isError ? 'error' : 'streaming');
  }

  startTurn(): void {
    this.parts = [];
  }

  /** Clears the live message, because the turn is now in the session. */
  endTurn(): void {
    activeChatRuns.updateLiveMessage(this.sessionId, null);
  }

  /** Sends the final snapshot: all text of the run or, after a failure, the incomplete turn. */
  end(status: 'done' | 'error'): void {
    activeChatRuns.release(this.sessionId);
    if (status === 'error') this.sendSnapshot(this.parts, status);
    else this.sendSnapshot(this.fullText ? [{ type: 'text', text: this.fullText }] : [], status);
  }

  private sendGrown(parts: MessagePart[], added: string): void {
    const isSamePart = parts.length === this.parts.length && parts.at(-1)?.type === this.parts.at(-1)?.type;
    this.sendSnapshot(parts, 'streaming', isSamePart ? added : undefined);
  }

  private updateCall(call: Pick<ToolCallPart, 'callId' | 'name' | 'args' | 'status'>): void {
    const { callId, name, args, status } = call;
    this.endsInText = false;
    const payload = { ...this.nextSource(), callId, name, args, ...(status === 'preparing' && { status }) };
    this.sender.send(IPC_CHANNELS.AI_STREAM_TOOL_CALL, payload);
    const known = this.findCall(callId);
    if (known?.args === args && known.status === status)
      return this.sendSnapshot(this.parts, 'streaming', '');
    const part: ToolCallPart = { type: 'tool_call', hil: this.canAsk && name === 'ask_user', ...call };
    this.sendSnapshot(
      known ? this.parts.map((other) => (other === known ? part : other)) : [...this.parts, part],
    );
  }

  /**
   * Sends a snapshot. `added` is the text that was appended to the last part, if nothing else has changed; only that
   * text is then transferred.
   */
  private sendSnapshot(parts: MessagePart[], status: Status = 'streaming', added?: string): void {
    const isGrowth = added !== undefined && this.sent?.parts === this.parts && this.sent.status === status;
    this.parts = parts;
    const { id, sessionId, createdAt } = this;
    if (!sessionId) return;
    const message: ChatMessage = { id, role: 'assistant', parts, createdAt };
    activeChatRuns.updateLiveMessage(sessionId, status === 'done' ? null : message);
    const growth = { path: ['message', 'parts', parts.length - 1, 'text'], added: added ?? '' };
    const payload = { sessionId, message, status };
    this.sender.sendGrowing(
      IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE,
      id,
      payload,
      isGrowth ? growth : undefined,
    );
    this.sent = { parts, status };
  }

  private findCall(callId: string): ToolCallPart | undefined {
    return this.parts.find(
      (part): part is ToolCallPart => part.type === 'tool_call' && part.callId === callId,
    );
  }

  private nextSource(): StreamSource {
    return { sessionId: this.sessionId, assistantMessageId: this.id, seq: ++this.seq };
  }
}
