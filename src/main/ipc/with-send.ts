import type { EventSink } from '../../platform/desktop/types';

/** An event sink like the given one, with another `send`. */
export const withSend = (sink: EventSink, send: EventSink['send']): EventSink => ({
  send,
  sendGrowing: (...update) => sink.sendGrowing(...update),
  isDestroyed: () => sink.isDestroyed(),
});
