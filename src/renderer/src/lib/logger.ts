type Write = (text: string, ...values: unknown[]) => void;

/** Logs to the browser's console, with the name of the area that wrote the line. */
export function createLogger(scope: string): Record<'error' | 'warn' | 'info' | 'debug', Write> {
  const write =
    (level: 'error' | 'warn' | 'info' | 'debug'): Write =>
    (text, ...values) =>
      console[level](`[${scope}] ${text}`, ...values);
  return { error: write('error'), warn: write('warn'), info: write('info'), debug: write('debug') };
}
