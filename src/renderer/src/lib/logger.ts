type Write = (text: string, ...values: unknown[]) => void;

/** A page's log lines go to the browser's console, stamped with the area that wrote them. */
export function createLogger(scope: string): Record<'error' | 'warn' | 'info' | 'debug', Write> {
  const write =
    (level: 'error' | 'warn' | 'info' | 'debug'): Write =>
    (text, ...values) =>
      console[level](`[${scope}] ${text}`, ...values);
  return { error: write('error'), warn: write('warn'), info: write('info'), debug: write('debug') };
}
