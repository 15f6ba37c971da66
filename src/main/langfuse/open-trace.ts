import type { Usage } from '../../platform/llm';
import { getLangfuseConfig } from '../settings/config-store';
import { ensureLangfuseBufferInitialized, isTracingOn } from './buffer';
import { createLangfuseTrace, type LangfuseTrace, type LangfuseTraceOptions } from './tracer';

/** Starts a trace with the options from the settings. Emits nothing while tracing is disabled. */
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

/** Token usage of a call, with the field names of the tracing server. */
export const usageDetailsOf = ({ input, output, totalTokens, cacheRead, cacheWrite }: Usage) => ({
  input,
  output,
  total: totalTokens || input + output,
  cacheRead,
  cacheWrite,
});
