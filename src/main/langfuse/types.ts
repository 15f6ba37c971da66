/** One change to a trace, as the server takes it. */
export interface LangfuseEvent {
  id: string;
  type: 'trace-create' | 'generation-create' | 'generation-update' | 'span-create' | 'span-update';
  /** ISO 8601, in UTC. */
  timestamp: string;
  body: Record<string, unknown>;
}

export interface IngestionAnswer {
  successes: unknown[];
  /** The events that the server did not take. */
  errors: { id: string }[];
}
