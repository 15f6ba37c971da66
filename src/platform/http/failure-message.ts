/** What went wrong with a request. `fetch` itself only says "fetch failed" and keeps the reason in its causes. */
export function failureMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error instanceof AggregateError ? error.errors[0] : error.cause; // one error for each address tried
  return (cause && failureMessage(cause)) || error.message || error.name;
}
