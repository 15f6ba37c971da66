import type { Usage } from '../../platform/llm';
import { getLangfuseConfig } from '../settings/config-store';
import { ensureLangfuseBufferInitialized, isTracingOn } from './buffer';
import { createLangfuseTrace, type LangfuseTrace, type LangfuseTraceOptions } from './tracer';

/** Begins the record of one call of a model, as the settings want it. While tracing is off it stays silent. */
export function openTrace(options: Omit<LangfuseTraceOptions, 'enabled' | 'userId' | 'push'>): LangfuseTrace {
  const config = getLangfuseConfig();
  const buffer = ensureLangfuseBufferInitialized(config);
  return createLangfuseTrace({
    ...options,
    enabled: isTracingOn(config),
    userId: config.userId || 'local-user',
    push: (event) => buffer.push(event),
  });
}

/** The counts of a call under the names that the server knows. */
export const usageDetailsOf = ({ input, output, totalTokens, cacheRead, cacheWrite }: Usage) => ({
  input,
  output,
  total: totalTokens || input + output,
  cacheRead,
  cacheWrite,
});
