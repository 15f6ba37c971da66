import type { EventSink } from '../../platform/desktop/types';
import type { EventChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { isRecord } from '../../shared/values';
import { withSend } from '../ipc/with-send';

type SentEvent = [channel: EventChannel<unknown>, payload: unknown];

const GROWING: readonly string[] = [IPC_CHANNELS.AI_STREAM_CHUNK, IPC_CHANNELS.AI_STREAM_REASONING];

/** Repeats the events of each running sub-agent. */
const repeats = new Set<() => void>();

/** For a page that has just loaded: it rebuilds the running sub-agents, and their open questions, from their events. */
export function repeatSubagentEvents(): void {
  for (const repeat of repeats) repeat();
}

/** Returns an event sink that also keeps the events of a sub-agent, until `forget` is called. */
export function keepEvents(sender: EventSink): { sender: EventSink; forget: () => void } {
  const events: SentEvent[] = [];
  const send: EventSink['send'] = (channel, ...payload) => {
    keep(events, [channel as EventChannel<unknown>, payload[0]]);
    sender.send(channel, ...payload);
  };
  const repeat = () => {
    for (const event of events) sender.send(...event);
  };
  repeats.add(repeat);
  return {
    sender: withSend(sender, send),
    forget: () => void repeats.delete(repeat),
  };
}

/** Joins successive pieces of one text, so that a long answer is kept as one event. */
function keep(events: SentEvent[], [channel, payload]: SentEvent): void {
  const [lastChannel, last] = events.at(-1) ?? [];
  if (lastChannel === channel && GROWING.includes(channel) && isRecord(last) && isRecord(payload)) {
    events[events.length - 1] = [
      channel,
      { ...payload, chunk: `${String(last.chunk)}${String(payload.chunk)}` },
    ];
  } else {
    events.push([channel, payload]);
  }
}
