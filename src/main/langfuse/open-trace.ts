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
