/*
 * Runs the hook against played settings and a played cloud service, from the sign-in request to
 * what ends up in the store. `open` fixes the answer to the sign-in and records the requests, so a
 * test can check their order and content. The failing cases share one expectation: no account in
 * the state and none in the store.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playSettings } from '../../../../tests/support/window/played-settings';
import type { CloudFetchRequest } from '../../../shared/types/settings';
import { useCloudAuth } from './useCloudAuth';

// The slash at the end is deliberate: the expected URLs below have only one slash before `api`.
vi.mock('../../../shared/cloud', () => ({ CLOUD_BASE_URL: 'https://cloud.test/' }));

const text = { cloudSynced: 'synced', cloudLinked: 'linked', cloudUnlinked: 'unlinked' };

function open(signInAnswer: object) {
  const store = playSettings({ providers: [], models: [], defaultModelId: '' });
  const requests: CloudFetchRequest[] = [];
  // A POST is the sign-in; any other request is the pull of the configuration, which offers one
  // managed model.
  const cloudFetch = async (request: CloudFetchRequest) => {
    requests.push(request);
    return request.method === 'POST'
      ? signInAnswer
      : { ok: true, status: 200, data: { config: { models: [{ id: 'managed' }] } } };
  };
  Object.assign(window.api, { cloudFetch });
  const { result } = renderHook(() => useCloudAuth(text));
  // Both values have spaces around them: the email must be sent trimmed, the password exactly as
  // typed.
  const signIn = () =>
    act(() => result.current.handleCloudSignIn({ email: ' anna@a.org ', password: ' p ' }));
  return { store, requests, result, signIn };
}

test('signing in brings the managed models, signing out takes all of it back', async () => {
  const data = { accessToken: 'token', expiresAt: '2030-01-01', user: { email: 'Anna@a.org' } };
  const { store, requests, result, signIn } = open({ ok: true, status: 200, data });
  expect(await signIn()).toBe(true);
  expect(result.current).toMatchObject({ cloudSignedIn: true, cloudAccountEmail: 'Anna@a.org' });
  // Sign-in does not wait for the pull, so the models may appear after it has resolved.
  await waitFor(() => expect(store.models).toMatchObject([{ id: 'cloud-managed' }]));
  expect(requests.map(({ url, body }) => [url, body])).toEqual([
    ['https://cloud.test/api/auth/desktop-token', { email: 'anna@a.org', password: ' p ' }],
    ['https://cloud.test/api/ai-configs', undefined],
  ]);
  expect(store.cloudAuth).toMatchObject({ status: 'signed_in', accessToken: 'token' });

  await act(() => result.current.handleCloudSignOut());
  expect(result.current.cloudSignedIn).toBe(false);
  expect([store.providers, store.models, store.cloudAiConfig]).toEqual([[], [], null]);
  // The quotes make this look for the token as a whole value, wherever in the store it might be
  // left.
  expect(JSON.stringify(store)).not.toContain('"token"');
});

// The first answer carries a token and must still fail because of `ok`; the last one has `ok` but
// is text instead of a record.
test.each([
  ['refuses', { ok: false, status: 401, data: { accessToken: 'token' } }],
  ['cannot be reached', { ok: false, status: 0, data: null }],
  ['is hidden behind the login page of a network', { ok: true, status: 200, data: '<html>' }],
])('nobody is signed in when the service %s', async (_case, answer) => {
  const { store, result, signIn } = open(answer);
  expect(await signIn()).toBe(false);
  expect([result.current.cloudSignedIn, store.cloudAuth]).toEqual([false, undefined]);
});
