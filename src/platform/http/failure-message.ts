/** The error message of a failed request. `fetch` itself only says "fetch failed"; the reason is in `cause`. */
export function failureMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error instanceof AggregateError ? error.errors[0] : error.cause; // one error for each address tried
  return (cause && failureMessage(cause)) || readable(error.message) || error.name;
}

/** Of an error in a secure connection its reason alone: OpenSSL adds numbers and the names of its source files. */
const readable = (message: string): string =>
  message.replace(/^\w+:error:\w+:SSL routines:\w*:([^:]+):[^]*$/, 'SSL: $1');
