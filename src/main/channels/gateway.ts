import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { Retries } from '../../shared/retries';
import type { ChannelConfig, ChannelPlatform, ChannelStatus } from '../../shared/types/im-channels';
import { endsWithin } from '../../shared/wait-at-most';
import { log } from '../logging/logger';
import { sendToAllWindows } from '../window/desktop';
import { createChannelAgentResponder } from './channel-agent';
import { deleteChannelConfig, getChannelConfigs, saveChannelConfig } from './channel-config-store';
import { type ChannelFactory, ChannelManager } from './channel-manager';
import { createChannel } from './create-channel';

const logger = log.scope('channels');

/** Short, because the program quits after 3 seconds, whatever its services still do. */
const STOP_TIMEOUT_MS = 1200;

let manager: ChannelManager | undefined;
/** Aborted when the vault is closed, which interrupts the answers that are being written into it. */
let closing = new AbortController();
/**
 * The platforms that should be running. They are reconnected after failures and started again in the next vault.
 * Undefined until the first vault is open.
 */
let wanted: Set<ChannelPlatform> | undefined;
const retries = new Retries<ChannelPlatform>((platform) => void startAndLog(platform));
const resends = new Retries<ChannelPlatform>((platform) => void sendOwed(platform));

/** The single manager of the process. */
export function getManager(): ChannelManager {
  if (manager) return manager;
  manager = new ChannelManager(
    createWithNewestOptions,
    () => createChannelAgentResponder(closing.signal),
    (platform) => resends.schedule(platform),
  );
  manager.onStatusChange((statuses) => {
    sendToAllWindows(IPC_CHANNELS.CHANNELS_STATUS_CHANGED, statuses);
    keepRunning(statuses);
  });
  return manager;
}

/** Reads the access list again, because it may have been saved while the start was queued. */
const createWithNewestOptions: ChannelFactory = (config, onMessage) =>
  createChannel({ ...config, options: getChannelConfigs()[config.platform]?.options }, onMessage);

/** Schedules a retry for every channel that should run and has given up. */
function keepRunning(statuses: ChannelStatus[]): void {
  for (const { platform, state } of statuses) {
    if (state === 'connected') {
      wanted?.add(platform);
      retries.cancel(platform);
      void sendOwed(platform);
    } else if (wanted?.has(platform) && !closing.signal.aborted && getManager().hasGivenUp(platform)) {
      retries.schedule(platform);
    }
  }
}

/** Sends what the chats of a platform are owed. What fails is tried again later. */
async function sendOwed(platform: ChannelPlatform): Promise<void> {
  const isSettled = await getManager().sendOwed(platform);
  if (isSettled) resends.cancel(platform);
}

/** Stores whether a bot starts together with the program, and nothing else of it. The bot obeys also when that fails. */
function storeSwitch(platform: ChannelPlatform, enabled: boolean): void {
  const config = getChannelConfigs()[platform];
  if (!config || config.enabled === enabled) return;
  try {
    saveChannelConfig(platform, { ...config, enabled });
  } catch (error) {
    logger.error(`The switch of ${platform} could not be stored:`, error);
  }
}

/** Starts the stored bot of a platform, now and with the program. Without one, nothing happens. */
export function startChannel(platform: ChannelPlatform): Promise<ChannelStatus> {
  storeSwitch(platform, true);
  retries.cancel(platform);
  return startStored(platform);
}

async function startStored(platform: ChannelPlatform): Promise<ChannelStatus> {
  const config = getChannelConfigs()[platform];
  if (!config) return getManager().getStatus(platform);
  if (config.enabled) wanted?.add(platform);
  return getManager().start(platform, config);
}

async function startAndLog(platform: ChannelPlatform): Promise<void> {
  try {
    await startStored(platform);
  } catch (error) {
    logger.error(`启动 ${platform} 失败:`, error);
  }
}

/** Connects the bot of a platform again, with what is stored by now. */
export async function restartChannel(platform: ChannelPlatform): Promise<void> {
  retries.cancel(platform);
  const config = getChannelConfigs()[platform];
  if (config) await getManager().restart(platform, config);
}

/** Stops the bot of a platform, until somebody starts it. */
export async function stopChannel(platform: ChannelPlatform): Promise<void> {
  storeSwitch(platform, false);
  wanted?.delete(platform);
  retries.cancel(platform);
  resends.cancel(platform);
  await getManager().stop(platform);
  // A status that was told meanwhile may have added it again, but so may somebody who has started the bot.
  if (!getChannelConfigs()[platform]?.enabled) wanted?.delete(platform);
}

/** Deletes the record of a bot, which stops at once. Its conversations stay. */
export async function deleteChannel(platform: ChannelPlatform): Promise<void> {
  deleteChannelConfig(platform);
  applyOptions(platform, undefined); // without an access list, nobody gets an answer any more
  await stopChannel(platform);
  await getManager().forgetOwed(platform);
}

/** Applies a changed access list to the running channel. Changed credentials only apply after the next start. */
export const applyOptions = (platform: ChannelPlatform, options: ChannelConfig['options']): void =>
  getManager().setOptions(platform, options);

/** Starts the channels in parallel, so that one that hangs does not delay the others. */
export async function initChannelsSystem(): Promise<void> {
  const stored = Object.entries(getChannelConfigs()) as [ChannelPlatform, ChannelConfig][];
  const isRunning = (platform: ChannelPlatform) => manager?.getStatus(platform).state === 'connected';
  const atStart = stored.filter(([platform, { enabled }]) => enabled || isRunning(platform));
  wanted ??= new Set(atStart.map(([platform]) => platform));
  await Promise.all([...wanted].map(startAndLog));
}

export async function shutdownChannelsSystem(): Promise<void> {
  retries.cancelAll();
  resends.cancelAll();
  await manager?.stopAll();
}

/** Vault service: the chat apps, whose conversations are stored in the vault. Starts without waiting for a network. */
export function startChatApps(): () => Promise<void> {
  closing = new AbortController();
  initChannelsSystem().catch((error) => logger.error('Init failed:', error));
  return async () => {
    closing.abort(); // the chats are told that their answers were interrupted
    const ended = async () => {
      await shutdownChannelsSystem();
      await manager?.settled();
    };
    await endsWithin(STOP_TIMEOUT_MS, ended());
  };
}
