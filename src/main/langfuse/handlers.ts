import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { LangfuseConfig } from '../../shared/types/settings';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getLangfuseConfig, setLangfuseConfig } from '../settings/config-store';
import { ensureLangfuseBufferInitialized, isTracingOn } from './buffer';

export function registerLangfuseHandlers(): void {
  handle(IPC_CHANNELS.LANGFUSE_GET_CONFIG, getLangfuseConfig);
  handle(IPC_CHANNELS.LANGFUSE_SET_CONFIG, changeTracing);
}

function changeTracing(changes: Partial<LangfuseConfig>): boolean {
  setLangfuseConfig(changes);
  const config = getLangfuseConfig();
  if (isTracingOn(config)) ensureLangfuseBufferInitialized(config);
  else log.scope('langfuse').debug('Disabled or incomplete config');
  return true;
}
