/*
 * Configures, tests, starts and stops connections per platform, and pushes their status. Requests
 * name a platform, except the two that read everything.
 */
import { event, request } from '../channel';
import type {
  ChannelConfig,
  ChannelConfigMap,
  ChannelPlatform,
  ChannelStatus,
  ChannelTestResult,
} from '../types/im-channels';

/**
 * Saving and deleting answer with the whole config map, so a caller replaces its copy instead of
 * patching it. Starting, stopping and restarting answer with one status, but the event brings an
 * array.
 */
export const IM_CHANNELS = {
  CHANNELS_LIST_CONFIG: request<[], ChannelConfigMap>('channels:list-config'),
  CHANNELS_SAVE_CONFIG: request<[platform: ChannelPlatform, config: ChannelConfig], ChannelConfigMap>(
    'channels:save-config',
  ),
  CHANNELS_DELETE_CONFIG: request<[platform: ChannelPlatform], ChannelConfigMap>('channels:delete-config'),
  CHANNELS_TEST: request<[platform: ChannelPlatform], ChannelTestResult>('channels:test'),
  CHANNELS_START: request<[platform: ChannelPlatform], ChannelStatus>('channels:start'),
  CHANNELS_STOP: request<[platform: ChannelPlatform], ChannelStatus>('channels:stop'),
  CHANNELS_RESTART: request<[platform: ChannelPlatform], ChannelStatus>('channels:restart'),
  CHANNELS_GET_STATUS: request<[], ChannelStatus[]>('channels:get-status'),

  CHANNELS_STATUS_CHANGED: event<ChannelStatus[]>('channels:status-changed'),
};
