import { parseWebAddress } from '../../platform/http';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { LangfuseConfig } from '../../shared/types/settings';
import { handle } from '../ipc/handle';
import { getLangfuseConfig, setLangfuseConfig } from '../settings/config-store';
import { ensureLangfuseBufferInitialized } from './buffer';

export function registerLangfuseHandlers(): void {
  handle(IPC_CHANNELS.LANGFUSE_GET_CONFIG, getLangfuseConfig);
  handle(IPC_CHANNELS.LANGFUSE_SET_CONFIG, changeTracing);
}

/** Takes effect at once: a changed server or key gets what is queued, and once tracing is off nothing more is sent. */
function changeTracing(changes: Partial<LangfuseConfig>): boolean {
  const { host } = changes;
  if (host !== undefined) parseWebAddress(host);
  setLangfuseConfig(changes);
  ensureLangfuseBufferInitialized(getLangfuseConfig());
  return true;
}
