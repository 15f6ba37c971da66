/*
 * Plays the bridge to the main process and operates the Telegram card inside the whole view.
 * `open` renders the view over a small store of configs and returns the controls; a test then
 * replaces single answers with `bridge.play` or sends events with `bridge.fire`. What the person
 * is told is collected in `told`, with errors marked by "! ", so that the order of messages can be
 * checked as well.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { playBridge } from '../../../../tests/support/window/played-bridge';
import type { ChannelConfig, ChannelConfigMap, ChannelStatus } from '../../../shared/types/im-channels';
import { getStatusStyle, parseAllowedIds } from '../components/channels/channel-config';
import { ChannelsView } from './ChannelsView';

const told: string[] = [];
beforeEach(() => {
  // Emptied in place, since the array is a constant that the spies and the tests share.
  told.length = 0;
  vi.spyOn(toast, 'success').mockImplementation((text) => told.push(text as string));
  vi.spyOn(toast, 'error').mockImplementation((text) => told.push(`! ${text as string}`));
});

const statusOf = (state: ChannelStatus['state'], error?: string): ChannelStatus => ({
  platform: 'telegram',
  state,
  inboundCount: 3,
  outboundCount: 5,
  inboundSupported: true,
  error,
});

async function open(stored: ChannelConfigMap = {}, status?: ChannelStatus) {
  let configs = stored;
  const bridge = playBridge({
    channelsListConfig: async () => configs,
    channelsGetStatus: async () => (status ? [status] : []),
    // The assignment is also the answer: like deleting, saving returns the map of all platforms as
    // it is afterwards.
    channelsSaveConfig: async (platform, config) => (configs = { ...configs, [platform]: config }),
    channelsDeleteConfig: async (platform) => (configs = { ...configs, [platform]: undefined }),
  });
  render(<ChannelsView />);
  // Waits until the view has loaded, as the cards are not rendered before. The queries are bound
  // to this region because other cards may have the same labels.
  const telegram = within(await screen.findByRole('region', { name: 'Telegram' }));
  const fill = (name: RegExp, value: string) =>
    fireEvent.change(telegram.getByLabelText(name), { target: { value } });
  const press = (name: string) => fireEvent.click(telegram.getByRole('button', { name }));
  const flip = () => fireEvent.click(telegram.getByRole('switch', { name: 'Starts with Marigrove' }));
  return { bridge, telegram, fill, press, flip };
}

const TELEGRAM: ChannelConfig = {
  platform: 'telegram',
  enabled: true,
  credentials: { botToken: '1:a' },
  options: { allowedChatIds: ['1', '2'], triggerOnMentionOnly: true },
};

// Full-width and ideographic commas and line breaks separate ids too, empty pieces vanish, and a
// leading minus belongs to the id.
test.each([
  ['', []],
  [' 123，456 ,, \n-789、', ['123', '456', '-789']],
])('the ids in %j', (typed, ids) => expect(parseAllowedIds(typed)).toEqual(ids));

test('a bot that only has its credentials checked does not count as connected', () => {
  expect(getStatusStyle('connected', false).label).toBe('credentialsOnly');
  expect(getStatusStyle('connected', true).label).toBe('connected');
});

test('saving stores what was typed, and keeps the options that are not shown', async () => {
  const { bridge, telegram, fill, press } = await open({ telegram: TELEGRAM });
  expect(telegram.getByLabelText(/^Allowed IDs/)).toHaveProperty('value', '1, 2');
  // Only separators, so no ids remain: `allowedChatIds` is left out of the saved options, while
  // `triggerOnMentionOnly`, which the card does not show, must survive.
  fill(/^Allowed IDs/, ' , ');
  fill(/^Bot Token/, ' 2:b ');
  // `getByText` throws when nothing matches, so the bare call is a check in itself.
  telegram.getByText(/^Not saved yet/);
  press('Save');
  await waitFor(() => expect(told.at(-1)).toBe('Channel config saved'));
  expect(telegram.queryByText(/^Not saved yet/)).toBeNull();
  const options = { triggerOnMentionOnly: true };
  expect(bridge.callsOf('channelsSaveConfig')).toEqual([
    ['telegram', { ...TELEGRAM, credentials: { botToken: ' 2:b ' }, options }],
  ]);
});

test('saving without credentials deletes the bot, after the card has said so', async () => {
  const { bridge, telegram, fill, press, flip } = await open({ telegram: TELEGRAM });
  const warning = /^Without credentials, "Save" stops this bot/;
  expect(telegram.queryByText(warning)).toBeNull();
  // A blank token counts as none.
  fill(/^Bot Token/, ' ');
  telegram.getByText(warning);
  flip(); // which deletes nothing
  await waitFor(() => expect(telegram.queryByText(warning)).toBeNull());
  // The switch saves the stored credentials with the new `enabled`, not the blank token that
  // stands in the field.
  expect(bridge.callsOf('channelsSaveConfig')).toEqual([['telegram', { ...TELEGRAM, enabled: false }]]);
  fill(/^Bot Token/, '');
  press('Save');
  await waitFor(() => expect(told).toEqual(['Bot deleted']));
  expect(bridge.callsOf('channelsDeleteConfig')).toEqual([['telegram']]);
  expect(telegram.getByLabelText(/^Allowed IDs/)).toHaveProperty('value', '');
  // The bot is gone by now, so saving without a token has nothing to delete and is an error.
  press('Save');
  expect(told.at(-1)).toBe('! Telegram: Bot Token is required');
});

test('the card shows and keeps the switch as a start or stop has set it, also in another window', async () => {
  const { bridge, telegram, fill, press } = await open({ telegram: TELEGRAM }, statusOf('connected'));
  const stopped = { telegram: { ...TELEGRAM, enabled: false } };
  // The stored switch goes off without an event, so the card still shows it as on. The save must
  // take `enabled` from the store, or it would turn the bot on again.
  bridge.play({ channelsListConfig: async () => stopped });
  fill(/^Bot Token/, '2:b');
  press('Save'); // before the status has changed
  await waitFor(() => expect(told).toEqual(['Channel config saved']));
  expect(bridge.callsOf('channelsSaveConfig')).toMatchObject([['telegram', { enabled: false }]]);
  bridge.play({ channelsListConfig: async () => ({ telegram: TELEGRAM }) });
  // The event carries only the status; the switch follows because the view reads the configs
  // again.
  act(() => bridge.fire('onChannelsStatusChanged', [statusOf('connecting')]));
  await telegram.findByRole('switch', { checked: true });
});

test('the result of a test goes when what it was about changes', async () => {
  const { bridge, telegram, fill, press } = await open();
  bridge.play({ channelsTest: async () => ({ success: false, message: '尚未配置该平台' }) });
  press('Test');
  await telegram.findByText(/^This platform is not set up yet/);
  fill(/^Bot Token/, '1:a');
  press('Save');
  await waitFor(() => expect(told.at(-1)).toBe('Channel config saved'));
  expect(telegram.queryByText(/^This platform is not set up yet/)).toBeNull();
});

test('no success is announced that was none', async () => {
  const { bridge, press } = await open({ telegram: TELEGRAM });
  bridge.play({
    // The call resolves, but with `enabled` false where true was sent. Success has to be judged by
    // the returned config, not by the lack of an exception.
    channelsSaveConfig: async () => ({ telegram: { ...TELEGRAM, enabled: false } }), // the disk is full
    // Likewise a start that resolves with the state "error" is a failed one.
    channelsStart: async () => statusOf('error', 'Unauthorized'),
  });
  press('Save');
  await waitFor(() => expect(told).toEqual(['! Failed to save config']));
  press('Start');
  await screen.findByText(/^Unauthorized\s+Telegram does not accept this token/);
  await waitFor(() => expect(told.at(-1)).toBe('! Action failed'));
});

test('the card follows the bot, and one that still tries after an error can be stopped', async () => {
  const { bridge, telegram, press } = await open({ telegram: TELEGRAM }, statusOf('connected'));
  telegram.getByText('Connected');
  telegram.getByText('5');
  act(() => bridge.fire('onChannelsStatusChanged', [statusOf('error', 'No network')]));
  await telegram.findByText('No network');
  // After an error the card offers both buttons, as the bot may still be trying.
  telegram.getByRole('button', { name: 'Start' });
  bridge.play({ channelsStop: async () => statusOf('disconnected') });
  press('Stop');
  await telegram.findByText('Disconnected');
});
