/*
 * Keeps the settings of all bots in one map under the `channels` key, so a change to one platform
 * reads the whole map and writes it back.
 */
import type { ChannelConfig, ChannelConfigMap, ChannelPlatform } from '../../shared/types/im-channels';
import { isRecord } from '../../shared/values';
import { getConfig, setConfig } from '../settings/config-store';

/** The stored bots. Saving or deleting one starts and stops nothing. */
export function getChannelConfigs(): ChannelConfigMap {
  const stored = getConfig('channels');
  return isRecord(stored) ? stored : {};
}

export const saveChannelConfig = (platform: ChannelPlatform, config: ChannelConfig): void =>
  setConfig('channels', { ...getChannelConfigs(), [platform]: config });

export function deleteChannelConfig(platform: ChannelPlatform): void {
  // Takes the platform's entry out of a copy; a platform that has none leaves the rest as it was.
  const { [platform]: _deleted, ...others } = getChannelConfigs();
  setConfig('channels', others);
}
