/*
 * Connects the window to the chat channels: it registers the IPC handlers that list, save, delete
 * and test configurations and that start, stop and restart the bots. The work of a handler goes
 * through `orElse`, which passes it to `answerOrElse` together with the scoped logger and a
 * fallback answer. Saving and deleting answer with the stored configurations even after a failure,
 * while starting, stopping and restarting answer with the status read afterwards. `orElse` is a
 * constant below the function that uses it, so the registration has to wait until the module has
 * been evaluated.
 */
import { FAILURES, textOf } from '../../shared/failures';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { ChannelPlatform, ChannelTestResult } from '../../shared/types/im-channels';
import { answerOrElse } from '../ipc/answer-or-else';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getChannelConfigs, saveChannelConfig } from './channel-config-store';
import { createChannel } from './create-channel';
import {
  applyOptions,
  deleteChannel,
  getManager,
  restartChannel,
  startChannel,
  stopChannel,
} from './gateway';

const logger = log.scope('channels');

/** None of them rejects: a failure is logged, and the window gets what is stored or running. */
export function registerChannelHandlers(): void {
  handle(IPC_CHANNELS.CHANNELS_LIST_CONFIG, () => orElse('list config', getChannelConfigs, () => ({})));
  handle(IPC_CHANNELS.CHANNELS_SAVE_CONFIG, (platform, config) => {
    const save = () => {
      // Stored before it is applied: when storing throws, the running bot keeps its options and
      // the fallback reads what is still stored.
      saveChannelConfig(platform, config);
      applyOptions(platform, config.options); // whoever was taken off the access list is refused from now on
      return getChannelConfigs();
    };
    return orElse('save config', save, getChannelConfigs);
  });
  handle(IPC_CHANNELS.CHANNELS_DELETE_CONFIG, (platform) => {
    const remove = async () => {
      await deleteChannel(platform);
      return getChannelConfigs();
    };
    return orElse('delete config', remove, getChannelConfigs);
  });
  handle(IPC_CHANNELS.CHANNELS_TEST, (platform) => {
    const failed = { success: false, message: textOf(FAILURES.channelTestFailed) };
    return orElse(
      'test',
      () => testChannel(platform),
      () => failed,
    );
  });

  // The result of `act` is dropped. Because the fallback settles a failure, the status is read
  // after a failed start just as after a successful one.
  const statusAfter = (name: string, act: (platform: ChannelPlatform) => Promise<unknown>) => {
    return async (platform: ChannelPlatform) => {
      await orElse(
        name,
        () => act(platform),
        () => undefined,
      );
      return getManager().getStatus(platform);
    };
  };
  handle(IPC_CHANNELS.CHANNELS_START, statusAfter('start', startChannel));
  handle(IPC_CHANNELS.CHANNELS_STOP, statusAfter('stop', stopChannel));
  handle(IPC_CHANNELS.CHANNELS_RESTART, statusAfter('restart', restartChannel));
  handle(IPC_CHANNELS.CHANNELS_GET_STATUS, () =>
    orElse(
      'get status',
      () => getManager().getAllStatus(),
      () => [],
    ),
  );
  logger.info('[Channels] IPC handlers registered');
}

const orElse = <Answer>(name: string, answer: () => Answer | Promise<Answer>, fallback: () => Answer) =>
  answerOrElse(answer, { logger, failure: `${name} failed:`, fallback });

/** Checks the stored credentials with a bot that is never connected. */
async function testChannel(platform: ChannelPlatform): Promise<ChannelTestResult> {
  const config = getChannelConfigs()[platform];
  if (!config) return { success: false, message: textOf(FAILURES.channelNotSetUp) };
  // The callback is empty because this bot serves a single check and receives nothing.
  const channel = createChannel(config, () => {});
  const result = await channel.validateCredentials();
  if (!result.success || channel.inboundSupported) return result;
  // A latency of 120 gives " · 120ms"; a missing one, or 0, adds nothing to the sentence.
  const latency = result.latencyMs ? ` · ${result.latencyMs}ms` : '';
  return { ...result, message: textOf(FAILURES.onlyCredentials, { latency }) };
}
