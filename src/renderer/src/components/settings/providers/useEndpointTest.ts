/*
 * Keeps the state of one connection test while writing the fetched models into a choice that the
 * caller owns through setChoice. A run goes through testing, then fetching only if the test
 * succeeded.
 */
import { type Dispatch, type SetStateAction, useState } from 'react';

import type { ProviderEndpoint, ProviderTestResult } from '../../../../../shared/types/settings';
import { messageOf } from '../../../../../shared/values';
import { type ModelChoice, replaceRemoteModels } from '../picker/model-choice';

/** Tests an endpoint, then fetches its list of models, with the values that were entered when the test began. */
export function useEndpointTest(setChoice: Dispatch<SetStateAction<ModelChoice>>) {
  const [testResult, setTestResult] = useState<ProviderTestResult>();
  const [isTesting, setIsTesting] = useState(false);
  const [isFetching, setIsFetching] = useState(false);
  const [fetchAttempted, setFetchAttempted] = useState(false);

  const handleTest = async ({ baseURL, apiKey }: ProviderEndpoint) => {
    setIsTesting(true);
    setTestResult(undefined);
    // Empties the remote models first, so a failed test does not leave those of an earlier
    // endpoint on offer.
    setChoice((choice) => replaceRemoteModels(choice, []));
    // A rejected call becomes a failed result, so the code below still runs and isTesting is
    // cleared.
    const result = await window.api
      .testProvider({ baseURL, apiKey })
      .catch((error: unknown) => ({ success: false, message: messageOf(error) }));
    setTestResult(result);
    if (result.success) {
      setIsFetching(true);
      // A failed fetch counts as an empty list; the test result stays successful.
      const models = await window.api.fetchProviderModels({ baseURL, apiKey }).catch(() => []);
      setChoice((choice) => ({ ...choice, remoteModels: models }));
      setIsFetching(false);
      setFetchAttempted(true);
    }
    setIsTesting(false);
  };

  return { testResult, isTesting, isFetching, fetchAttempted, handleTest };
}
