/*
 * Keeps the edits of one card and sends its requests to the main process. A save passes through
 * store, which merges the edits with the record stored at that moment, and send, which reports the
 * answer to the parent and checks it. Testing, starting, stopping and restarting send only the
 * platform's id, so unsaved edits play no part in them. While a button's action runs, busy names
 * it; the start-up switch does not set it.
 */
import { useState } from 'react';
import { toast } from 'sonner';

import { describeFailure } from '../../../../shared/describe-failure';
import { CHANNEL_PLATFORM_LABELS } from '../../../../shared/im-platform-labels';
import type {
  ChannelConfig,
  ChannelConfigMap,
  ChannelStatus,
  ChannelTestResult,
} from '../../../../shared/types/im-channels';
import { messageOf } from '../../../../shared/values';
import { useForm } from '../../hooks/useDraft';
import { useLanguage } from '../../lib/language';
import { createLogger } from '../../lib/logger';
import { editsOf, hasCredentials, toConfig } from './channel-config';
import { CHANNEL_TEXT } from './channel-texts';
import type { Platform } from './platforms';

const logger = createLogger('useChannelActions');

/**
 * These names are also keys of the channel texts: a button shows the text of its action while that
 * runs.
 */
export type BusyAction = 'saving' | 'testing' | 'starting' | 'stopping' | 'restarting';

interface ChannelActionsOptions {
  platform: Platform;
  /** What is stored. */
  config: ChannelConfig | undefined;
  onConfigs: (configs: ChannelConfigMap) => void;
  onStatus: (status: ChannelStatus) => void;
}

/** The unsaved edits of one platform's card, and what its buttons do. */
export function useChannelActions({ platform, config, onConfigs, onStatus }: ChannelActionsOptions) {
  const language = useLanguage();
  const text = CHANNEL_TEXT[language];
  const id = platform.platform;
  const draft = useForm(editsOf(config), 'credentials');
  const { value: edits, change: edit } = draft;
  const [busy, setBusy] = useState<BusyAction>();
  const [testResult, setTestResult] = useState<ChannelTestResult>();

  /** Without any credentials left, "Save" deletes the bot. */
  const isEmptied = () => hasCredentials(editsOf(config)) && !hasCredentials(draft.latest());

  /** Stores the record, or deletes it. The main process answers with what is stored then, also after a failure. */
  const send = async (record: ChannelConfig | undefined): Promise<boolean> => {
    setTestResult(undefined); // it was about what was stored before
    const { channelsSaveConfig, channelsDeleteConfig } = window.api;
    const configs = await (record ? channelsSaveConfig(id, record) : channelsDeleteConfig(id));
    // Passed on before the comparison, so the parent learns what is really stored even when the
    // save did not succeed.
    onConfigs(configs ?? {});
    // Compares JSON text, so the order of keys counts and keys with the value undefined do not.
    // After a delete both sides are undefined when the entry is gone, which counts as stored.
    const isStored = JSON.stringify(configs?.[id]) === JSON.stringify(record);
    if (!isStored) toast.error(text.saveFailed);
    return isStored;
  };

  const store = (toggled?: boolean): Promise<boolean> =>
    draft.save(async (typed) => {
      const credentials = isEmptied() ? { ...config?.credentials } : typed.credentials; // the switch deletes none
      const stored = (await window.api.channelsListConfig())?.[id]; // the bot may just have been started or stopped
      // The switch decides first, then the record just read, then false. A plain save therefore
      // keeps the start-up setting, and a new bot starts out switched off.
      return send(toConfig(id, toggled ?? stored?.enabled ?? false, { ...typed, credentials }, stored));
    });

  const save = async () => {
    const { credentials } = draft.latest();
    // Decided once, before anything is awaited, so the request and the message afterwards agree
    // even if the person types on.
    const deletes = isEmptied();
    const missing = platform.fields.find(({ key, isRequired }) => isRequired && !credentials[key]?.trim());
    // A deletion leaves the required fields blank by nature, so it must get past this check.
    if (missing && !deletes) {
      const name = CHANNEL_PLATFORM_LABELS[id]?.[language] ?? id;
      return void toast.error(`${name}: ${missing.label[language]}${text.isRequired}`);
    }
    setBusy('saving');
    try {
      // When the answer is false, send has already shown the error, so nothing more is said here.
      if (await (deletes ? draft.save(() => send(undefined)) : store()))
        toast.success(deletes ? text.deleted : text.saved);
    } catch (error) {
      logger.error('save failed:', error);
      toast.error(text.saveFailed);
    }
    setBusy(undefined);
  };

  /** Saves the whole card, like the button. */
  const toggleEnabled = async () => {
    try {
      // A platform without a record counts as switched off, so the first click asks for true.
      await store(!config?.enabled);
    } catch (error) {
      logger.error('toggle enabled failed:', error);
      toast.error(text.saveFailed);
    }
  };

  const test = async () => {
    setBusy('testing');
    setTestResult(undefined);
    let result: ChannelTestResult;
    try {
      const { success, message, latencyMs } = await window.api.channelsTest(id);
      result = { success, message, latencyMs };
    } catch (error) {
      logger.error('test failed:', error);
      // A request that throws gets the same shape as a refused test, so the lines below handle
      // both.
      result = { success: false, message: messageOf(error) };
    }
    setTestResult(result);
    // A latency of 120 adds ' (120ms)' to the message; 0 or a missing one adds nothing.
    if (result.success)
      toast.success(text.testSuccess + (result.latencyMs ? ` (${result.latencyMs}ms)` : ''));
    else toast.error(`${text.testFailed}: ${describeFailure(result.message, language)}`);
    setBusy(undefined);
  };

  // The request comes as a function, so it starts only after busy is set, and whatever it throws
  // ends up in the catch.
  const change = async (
    action: 'start' | 'stop' | 'restart',
    doing: BusyAction,
    request: () => Promise<ChannelStatus>,
  ) => {
    setBusy(doing);
    setTestResult(undefined);
    try {
      const status = await request();
      onStatus(status);
      // A stop that answers counts as done in any state. A start or restart that answers with
      // 'error' does not, although nothing was thrown; without a stored record the message then
      // adds that the bot must be saved first.
      const isDone = action === 'stop' || status.state === 'connected' || status.state === 'connecting';
      const done = { start: text.started, stop: text.stopped, restart: text.restarted }[action];
      if (isDone) toast.success(done);
      else toast.error(text.actionFailed, { description: config ? undefined : text.saveFirst });
    } catch (error) {
      logger.error(`${action} failed:`, error);
      toast.error(text.actionFailed);
    }
    // Reached after a failure too, since the catch does not throw again; otherwise the buttons
    // would stay disabled.
    setBusy(undefined);
  };

  return {
    edits,
    isUnsaved: draft.isChanged,
    isEmptied: isEmptied(),
    // Hands over the whole credentials object with one key replaced, so that the other fields keep
    // their values.
    editCredential: (key: string, value: string) =>
      edit({ credentials: { ...draft.latest().credentials, [key]: value } }),
    editAllowedIds: (allowedIds: string) => edit({ allowedIds }),
    busy,
    testResult,
    save,
    toggleEnabled,
    test,
    start: () => change('start', 'starting', () => window.api.channelsStart(id)),
    stop: () => change('stop', 'stopping', () => window.api.channelsStop(id)),
    restart: () => change('restart', 'restarting', () => window.api.channelsRestart(id)),
  };
}
