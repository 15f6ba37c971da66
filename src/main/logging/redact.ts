/** The order matters: tracing keys ("sk-lf-") keep their prefix, so they come before the general rule for "sk-". */
const REDACT_PATTERNS: [pattern: RegExp, replacement: string][] = [
  [/sk-lf-[A-Za-z0-9_-]{8,}/g, 'sk-lf-***'],
  [/pk-lf-[A-Za-z0-9_-]{8,}/g, 'pk-lf-***'],
  [/sk-[A-Za-z0-9_-]{16,}/g, 'sk-***'],
  [/bearer\s+[A-Za-z0-9._-]{8,}/gi, 'Bearer ***'],
  [/(api[_-]?key["'\s:=]+)[A-Za-z0-9_-]{15,}/gi, '$1***'],
];

/** Hides the secrets in a text that is about to be logged. */
export const redactText = (text: string): string =>
  REDACT_PATTERNS.reduce((result, [pattern, replacement]) => result.replace(pattern, replacement), text);
