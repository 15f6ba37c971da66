import { useState } from 'react';

import { isImageProviderReady, resolveLinkedProvider } from '../../../../../shared/image-provider-links';
import { createTaskQueue } from '../../../../../shared/task-queue';
import type { ImageProviderConfig } from '../../../../../shared/types/settings';
import { withoutAbsent } from '../../../../../shared/values';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { stored } from '../stored';
import { useConnectionTests } from '../useConnectionTests';
import { useLoaded } from '../useLoaded';
import { useNotice } from '../useNotice';

const SAVED_MS = 2000;

/** What a person can type into a card. */
type Edit = Partial<Pick<ImageProviderConfig, 'apiKey' | 'baseURL' | 'defaultModel'>>;

export type NewImageProvider = Pick<
  ImageProviderConfig,
  'name' | 'providerType' | 'baseURL' | 'apiKey' | 'defaultModel'
>;

/**
 * The image providers and the operations on them. Typed text is kept apart from the stored records: whether a card is
 * ready follows its record, and neither a save under way nor another card's change takes typed text away.
 */
export function useImageProviders() {
  const { value: list, setValue: setList, hasFailed, reload } = useLoaded(window.api.imageGetProviders);
  const [edits, setEdits] = useState<Record<string, Edit | undefined>>({});
  const [enqueue] = useState(createTaskQueue); // a write must not overtake an earlier one
  const [isSaved, showSaved] = useNotice(SAVED_MS);
  const { tests, run, forget } = useConnectionTests();

  const { providers = [], globalProviders = [], defaultProviderId = '' } = list ?? {};
  const shown = providers.map((provider) => ({ ...provider, ...edits[provider.id] }));
  const showDefault = (id: string) => setList((now) => now && { ...now, defaultProviderId: id });
  const showRecords = (change: (records: ImageProviderConfig[]) => ImageProviderConfig[]) =>
    setList((now) => now && { ...now, providers: change(now.providers) });

  return {
    isLoaded: list !== undefined,
    hasFailed,
    reload,
    cards: providers.map((record, index) => ({
      provider: shown[index]!,
      isReady: isImageProviderReady(record, globalProviders),
      isDefault: record.id === defaultProviderId,
      description: list?.descriptions[record.id],
      test: tests[record.id],
    })),
    globalProviders,
    isSaved,

    edit: (id: string, edit: Edit) => {
      setEdits((now) => ({ ...now, [id]: { ...now[id], ...edit } }));
      forget(id);
    },
    /** Links a card to an LLM provider, or makes it standalone with an empty id. Stored by the next save. */
    changeSource: (id: string, providerId: string) => {
      const source = globalProviders.find((one) => one.id === providerId);
      showRecords((records) =>
        records.map((record) =>
          record.id === id
            ? {
                ...record,
                providerId,
                apiKey: providerId ? '' : record.apiKey,
                baseURL: source?.baseURL || record.baseURL,
              }
            : record,
        ),
      );
      setEdits((now) => ({
        ...now,
        [id]: withoutAbsent({ ...now[id], apiKey: undefined, baseURL: undefined }),
      }));
      forget(id);
    },
    /** Saves every card, then the default. */
    saveAll: () =>
      enqueue(async () => {
        const saved = shown.map(toRecord);
        for (const record of saved) await stored(window.api.imageSaveProvider(record));
        if (defaultProviderId) await stored(window.api.imageSetDefault(defaultProviderId));
        showRecords((records) =>
          records.map((record) => {
            const own = saved.find(({ id }) => id === record.id);
            return own?.providerId === record.providerId ? own : record;
          }),
        );
        // What was typed since the save began stays.
        setEdits((now) => Object.fromEntries(Object.entries(now).filter(([id, edit]) => edit !== edits[id])));
        showSaved(true);
      }).catch(reportUnsaved),
    setDefault: (id: string) => {
      showDefault(id);
      enqueue(() => stored(window.api.imageSetDefault(id))).catch((error) => {
        showDefault(defaultProviderId);
        reportUnsaved(error);
      });
    },
    test: (provider: ImageProviderConfig) => {
      const resolved = resolveLinkedProvider(toRecord(provider), globalProviders);
      if (resolved.apiKey) void run(provider.id, () => window.api.imageTestProvider(resolved));
    },
    /** Takes the card away at once, so that a save of all cards right after it does not bring it back. */
    remove: (id: string) => {
      showRecords((records) => records.filter((record) => record.id !== id));
      setEdits((now) => withoutAbsent({ ...now, [id]: undefined }));
      if (id === defaultProviderId) showDefault('');
      enqueue(() => stored(window.api.imageDeleteProvider(id))).catch((error) => {
        reportUnsaved(error);
        return reload();
      });
    },
    /** Returns whether the new provider was stored. */
    add: (fields: NewImageProvider): Promise<boolean> =>
      enqueue(async () => {
        const own = { ...fields, id: `custom-${Date.now()}`, providerId: '', active: true };
        const record = toRecord({ ...own, defaultModel: fields.defaultModel.trim() || 'dall-e-3' });
        await stored(window.api.imageSaveProvider(record));
        showRecords((records) => [...records, record]);
        return true;
      }).catch((error) => {
        reportUnsaved(error);
        return false;
      }),
  };
}

/**
 * A card as it is stored. A pasted key or address often ends with a blank. A linked provider is listed with the key that
 * it borrows, which must not be copied into its own record.
 */
function toRecord(provider: ImageProviderConfig): ImageProviderConfig {
  const apiKey = provider.providerId ? '' : provider.apiKey.trim();
  const active = Boolean(provider.providerId || apiKey);
  return { ...provider, baseURL: provider.baseURL.trim(), apiKey, active };
}
