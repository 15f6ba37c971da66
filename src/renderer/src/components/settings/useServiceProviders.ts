import { useState } from 'react';

import { sayPreset } from '../../../../shared/preset-words';
import { replaceById } from '../../../../shared/replace-by-id';
import { createTaskQueue } from '../../../../shared/task-queue';
import type { EditOutcome, TestOutcome } from '../../../../shared/types/outcome';
import { useLoaded } from '../../hooks/useLoaded';
import { useNotice } from '../../hooks/useNotice';
import { getLanguage } from '../../lib/language';
import { offerUndo } from '../../lib/offer-undo';
import { reportUnsaved } from '../../lib/report-unsaved';
import { useConnectionTests } from './useConnectionTests';

const DELETED = { en: 'Provider deleted', zh: '已删除供应商' };

interface ServiceList<Provider> {
  providers: Provider[];
  defaultProviderId: string;
}

/** The requests about the providers of one service. */
interface ServiceRequests<Provider, List extends ServiceList<Provider>> {
  list: () => Promise<List>;
  /** May answer with the record as it was stored. */
  save: (provider: Provider) => Promise<EditOutcome & { saved?: Provider }>;
  setDefault: (id: string) => Promise<EditOutcome>;
  remove: (id: string) => Promise<EditOutcome>;
  test: (provider: Provider) => Promise<TestOutcome>;
}

/**
 * The providers of a service (search, images) as they are stored, of which one is the default, and the operations on
 * them. What is typed into a card belongs to the card, which saves itself alone.
 */
export function useServiceProviders<
  Provider extends { id: string; name: string; apiKey: string },
  List extends ServiceList<Provider>,
>(
  requests: ServiceRequests<Provider, List>,
  /** A provider as it is stored: a pasted key or address often ends with a blank. */
  toRecord: (typed: Provider) => Provider,
) {
  const { value: list, setValue: setList, hasFailed, reload } = useLoaded(requests.list);
  const [enqueue] = useState(createTaskQueue); // a write must not overtake an earlier one
  const [isSaved, showSaved] = useNotice();
  const { tests, run, forget, forgetAll } = useConnectionTests();

  const defaultProviderId = list?.defaultProviderId ?? '';
  const showRecords = (change: (shown: Provider[]) => Provider[]) =>
    setList((now) => now && { ...now, providers: change(now.providers) });
  const showDefault = (id: string) => setList((now) => now && { ...now, defaultProviderId: id });

  return {
    /** Undefined until it is loaded. */
    list,
    hasFailed,
    reload,
    isSaved,
    cards: (list?.providers ?? []).map((provider) => ({
      provider,
      isDefault: provider.id === defaultProviderId,
      test: tests[provider.id],
    })),

    /** Adds the provider or replaces it. Resolves with whether it was stored. */
    save: (typed: Provider): Promise<boolean> => {
      const record = toRecord(typed);
      const isNew = !list?.providers.some(({ id }) => id === record.id);
      return enqueue(async () => {
        const { saved = record } = await stored(requests.save(record));
        if (saved.id === defaultProviderId) await stored(requests.setDefault(saved.id));
        // A card that was deleted since stays away.
        showRecords((shown) => (isNew ? [...shown, saved] : replaceById(shown, saved)));
        showSaved();
        return true;
      }).catch(reportFailure);
    },
    setDefault: (id: string) => {
      showDefault(id);
      enqueue(() => stored(requests.setDefault(id))).catch((error) => {
        showDefault(defaultProviderId);
        reportUnsaved(error);
      });
    },
    test: (provider: Provider) => void run(provider.id, () => requests.test(provider)),
    /** Takes the card away at once, so that a save right after it does not bring it back. */
    remove: (id: string) => {
      const removed = list?.providers.find((record) => record.id === id);
      const restore = () =>
        enqueue(async () => {
          if (removed) await stored(requests.save(toRecord(removed)));
          if (id === defaultProviderId) await stored(requests.setDefault(id));
          await reload();
        });
      showRecords((shown) => shown.filter((record) => record.id !== id));
      if (id === defaultProviderId) showDefault('');
      enqueue(() => stored(requests.remove(id))).then(
        () => {
          const language = getLanguage();
          offerUndo(DELETED[language], sayPreset(removed?.name ?? '', language), restore);
        },
        (error) => {
          reportUnsaved(error);
          return reload();
        },
      );
    },
    /** An outcome is outdated once the key or the address has changed. */
    forgetTest: forget,
    forgetTests: forgetAll,
  };
}

function reportFailure(error: unknown): false {
  reportUnsaved(error);
  return false;
}

/** Waits for a write whose failure may also come as an answer; that one rejects, too. */
async function stored<Outcome extends EditOutcome>(answer: Promise<Outcome>): Promise<Outcome> {
  const outcome = await answer;
  if (!outcome.success) throw new Error(outcome.message);
  return outcome;
}
