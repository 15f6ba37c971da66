import { useState } from 'react';

import { createTaskQueue } from '../../../../../shared/task-queue';
import type { SearchProviderConfig } from '../../../../../shared/types/settings';
import { withoutAbsent } from '../../../../../shared/values';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { stored } from '../stored';
import { useConnectionTests } from '../useConnectionTests';
import { useLoaded } from '../useLoaded';
import { useNotice } from '../useNotice';

const SAVED_MS = 2000;

/**
 * The search providers and the operations on them, which save one card at a time. Typed keys are kept apart from the
 * stored ones, so a reload after the save of one card takes no text away from another.
 */
export function useSearchProviders() {
  const { value: list, setValue: setList, hasFailed, reload } = useLoaded(window.api.searchGetProviders);
  const [typedKeys, setTypedKeys] = useState<Record<string, string | undefined>>({});
  const [enqueue] = useState(createTaskQueue); // a write must not overtake an earlier one
  const [isSaved, showSaved] = useNotice(SAVED_MS);
  const { tests, run, forget, forgetAll } = useConnectionTests();

  const keyOf = ({ id, apiKey }: SearchProviderConfig) => typedKeys[id] ?? apiKey;
  /** Keeps what was typed since the operation began. */
  const forgetKey = (id: string) =>
    setTypedKeys((now) => (now[id] === typedKeys[id] ? withoutAbsent({ ...now, [id]: undefined }) : now));
  const isDefault = ({ id }: SearchProviderConfig) => id === list?.defaultProviderId;

  return {
    isLoaded: list !== undefined,
    hasFailed,
    reload,
    cards: (list?.providers ?? []).map((provider) => ({
      provider,
      apiKey: keyOf(provider),
      isDefault: isDefault(provider),
      test: tests[provider.id],
    })),
    isSaved,

    typeKey: (id: string, apiKey: string) => {
      setTypedKeys((now) => ({ ...now, [id]: apiKey }));
      forget(id);
    },
    save: (provider: SearchProviderConfig) =>
      enqueue(async () => {
        const { id } = provider;
        const apiKey = keyOf(provider).trim();
        await stored(window.api.searchSaveProvider({ ...provider, apiKey, enabled: apiKey !== '' }));
        if (provider.isDefault || isDefault(provider)) await stored(window.api.searchSetDefault(id));
        await reload();
        forgetKey(id);
        showSaved(true);
      }).catch(reportUnsaved),
    setDefault: (id: string) => {
      const providers = (list?.providers ?? []).map((one) => ({ ...one, isDefault: one.id === id }));
      setList((now) => now && { ...now, providers, defaultProviderId: id });
      enqueue(() => stored(window.api.searchSetDefault(id))).catch((error) => {
        reportUnsaved(error);
        return reload();
      });
    },
    test: (provider: SearchProviderConfig) => {
      const apiKey = keyOf(provider).trim();
      if (apiKey) void run(provider.id, () => window.api.searchTestProvider({ ...provider, apiKey }));
    },
    remove: (provider: SearchProviderConfig) =>
      enqueue(async () => {
        const { id } = provider;
        await stored(window.api.searchDeleteProvider(id));
        forgetKey(id);
        setList(
          (now) =>
            now && {
              ...now,
              providers: now.providers.filter((one) => one.id !== id),
              defaultProviderId: now.defaultProviderId === id ? '' : now.defaultProviderId,
            },
        );
      }).catch(reportUnsaved),
    forgetTests: forgetAll,
  };
}
