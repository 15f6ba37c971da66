/*
 * Keeps the account's email as the only sign of being signed in, and keeps the stored `cloudAuth`
 * setting in step with it. The account comes either from the stored setting at start-up or from a
 * password sign-in, and both then pull the managed AI configuration in the background. Signing out
 * overwrites the setting, resets the state and removes what was pulled. The callbacks have no
 * dependencies, so they stay the same between renders and read their texts through a ref.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { toast } from 'sonner';

import { CLOUD_BASE_URL } from '../../../shared/cloud';
import type { CloudAuth } from '../../../shared/types/settings';
import { isRecord, textOr } from '../../../shared/values';
import { createLogger } from '../lib/logger';
import { clearCloudConfigs, pullCloudAIConfig } from '../services/cloud-configs';

export interface CloudCredentials {
  email: string;
  password: string;
}

type CloudText = Record<'cloudSynced' | 'cloudLinked' | 'cloudUnlinked', string>;

const logger = createLogger('useCloudAuth');

/** Sign-in, sign-out and state of the cloud account. */
export function useCloudAuth(text: CloudText) {
  const [email, setEmail] = useState<string>(); // missing: signed out
  const latestText = useRef(text); // a pull may end after the language has changed
  useEffect(() => {
    latestText.current = text;
  }, [text]);

  /** Restores the stored sign-in at start-up. */
  const hydrateCloudAuth = useCallback((stored: unknown) => {
    // The setting is of unknown shape, so anything but a record is treated as empty and ends up
    // signed out.
    const account: Partial<CloudAuth> = isRecord(stored) ? stored : {};
    const { status, email, baseUrl, accessToken } = account;
    if (status !== 'signed_in' || !email) return setEmail(undefined);
    setEmail(email);
    // Without an address or a token the account is still shown as signed in, but nothing is
    // pulled.
    if (baseUrl && accessToken) {
      pullCloudAIConfig(baseUrl, accessToken).then((isCurrent) => {
        if (isCurrent) toast.success(latestText.current.cloudSynced);
      }, reportPull);
    }
  }, []);

  const handleCloudSignIn = useCallback(async (credentials: CloudCredentials): Promise<boolean> => {
    try {
      const account = await signIn(credentials);
      if (!account) return false;
      // Stored before it is shown: when this rejects, the state is unchanged and the caller gets
      // false.
      await window.api.setConfig('cloudAuth', account);
      setEmail(account.email);
      toast.success(latestText.current.cloudLinked);
      // Not awaited, so a slow or failed pull neither delays nor undoes the sign-in; a failure is
      // only logged.
      pullCloudAIConfig(account.baseUrl, account.accessToken).catch(reportPull);
      return true;
    } catch (error) {
      logger.error('Cloud sign-in failed:', error);
      return false;
    }
  }, []);

  const handleCloudSignOut = useCallback(async (): Promise<void> => {
    // Comes first, so that a failure here leaves the account signed in. The emptied record is read
    // as signed out by `hydrateCloudAuth`.
    await window.api.setConfig('cloudAuth', {
      status: 'signed_out',
      email: '',
      accessToken: '',
      expiresAt: '',
      baseUrl: '',
      updatedAt: Date.now(),
    } satisfies CloudAuth);
    setEmail(undefined);
    await clearCloudConfigs();
    toast.success(latestText.current.cloudUnlinked);
  }, []);

  return {
    cloudSignedIn: email !== undefined,
    cloudAccountEmail: email ?? '',
    hydrateCloudAuth,
    handleCloudSignIn,
    handleCloudSignOut,
  };
}

const reportPull = (error: unknown) => logger.error('Failed to pull cloud AI config:', error);

/** Exchanges the password for a token. Returns undefined when the service refuses or sends none. */
async function signIn({ email, password }: CloudCredentials): Promise<CloudAuth | undefined> {
  const baseUrl = CLOUD_BASE_URL.replace(/\/$/, '');
  const typedEmail = email.trim();
  if (!baseUrl || !typedEmail) return undefined;
  const { ok, data } = await window.api.cloudFetch({
    url: `${baseUrl}/api/auth/desktop-token`,
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: { email: typedEmail, password },
  });
  // A page of HTML arrives as text, not as a record. It then counts as an answer without a token.
  const answer = isRecord(data) ? data : {};
  const accessToken = textOr(answer.accessToken, '');
  if (!ok || !accessToken) return undefined; // the login page of a network (captive portal) also answers with success
  // The service's own spelling of the email wins, and the typed one fills in when the answer has
  // none.
  const user = isRecord(answer.user) ? answer.user : {};
  return {
    status: 'signed_in',
    email: textOr(user.email, '') || typedEmail,
    accessToken,
    expiresAt: textOr(answer.expiresAt, ''),
    baseUrl,
    updatedAt: Date.now(),
  };
}
