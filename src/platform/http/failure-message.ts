/** The error message of a failed request. `fetch` itself only says "fetch failed"; the reason is in `cause`. */
export function failureMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error instanceof AggregateError ? error.errors[0] : error.cause; // one error for each address tried
  return (cause && failureMessage(cause)) || error.message || error.name;
}
