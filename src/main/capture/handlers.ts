/*
 * Answers requests on the capture channel by passing their URL to `captureUrlToInbox`.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { captureUrlToInbox } from './capture-url';

/**
 * The callback returns what the capture returns, so `handle` also receives its failure.
 */
export function registerCaptureHandlers(): void {
  handle(IPC_CHANNELS.CAPTURE_URL, (url) => captureUrlToInbox(url));
}
