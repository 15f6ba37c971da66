import { useState } from 'react';

import { createTaskQueue } from '../../../../shared/task-queue';
import type { EditOutcome, TestOutcome } from '../../../../shared/types/outcome';
import { withoutAbsent } from '../../../../shared/values';
import { useDraft } from '../../hooks/useDraft';
import { useLoaded } from '../../hooks/useLoaded';
import { useNotice } from '../../hooks/useNotice';
import { getLanguage } from '../../lib/language';
import { offerUndo } from '../../lib/offer-undo';
import { reportUnsaved } from '../../lib/report-unsaved';
import { useConnectionTests } from './useConnectionTests';

const SAVED_MS = 2000;
const NOTHING_TYPED = {};
const DELETED = { en: 'Provider deleted', zh: '已删除供应商' };

interface ServiceList<Provider> {
  providers: Provider[];
  defaultProviderId: string;
}

/** What was typed into the cards or chosen there, by provider id. */
type Edits<Provider> = Record<string, Partial<Provider> | undefined>;

/** The requests about the providers of one service. */
interface ServiceRequests<Provider, List extends ServiceList<Provider>> {
  list: () => Promise<List>;
  save: (provider: Provider) => Promise<EditOutcome>;
  setDefault: (id: string) => Promise<EditOutcome>;
  remove: (id: string) => Promise<EditOutcome>;
  test: (provider: Provider) => Promise<TestOutcome>;
}

/**
 * The providers of a service (search, images), of which one is the default, and the operations on them. Typed text is
 * kept apart from the stored records: neither a save under way nor another card's change takes it away.
 */
export function useServiceProviders<
  Provider extends { id: string; name: string; apiKey: string },
  List extends ServiceList<Provider>,
>(
  /** Names the drafts. */
  service: string,
  requests: ServiceRequests<Provider, List>,
  /** A provider as it is stored: a pasted key or address often ends with a blank. */
  toRecord: (typed: Provider) => Provider,
) {
  const { value: list, setValue: setList, hasFailed, reload } = useLoaded(requests.list);
  const { value: edits, change: changeEdits } = useDraft<Edits<Provider>>(
    `${service}-providers`,
    NOTHING_TYPED,
    { secrets: ['apiKey'] },
  );
  const { value: choices, change: changeChoices } = useDraft<Edits<Provider>>(
    `${service}-choices`,
    NOTHING_TYPED,
    { secrets: ['apiKey'] },
  );
  const [enqueue] = useState(createTaskQueue); // a write must not overtake an earlier one
  const [isSaved, showSaved] = useNotice(SAVED_MS);
  const { tests, run, forget, forgetAll } = useConnectionTests();

  const records = (list?.providers ?? []).map((stored): Provider => ({ ...stored, ...choices[stored.id] }));
  const defaultProviderId = list?.defaultProviderId ?? '';
  const typed = (record: Provider): Provider => ({ ...record, ...edits[record.id] });
  const showRecords = (change: (shown: Provider[]) => Provider[]) =>
    setList((now) => now && { ...now, providers: change(now.providers) });
  const showDefault = (id: string) => setList((now) => now && { ...now, defaultProviderId: id });

  return {
    /** Undefined until it is loaded. */
    list,
    hasFailed,
    reload,
    isSaved,
    cards: records.map((record) => ({
      /** As it is stored, or will be with the next save. */
      record,
      /** As it stands in the fields. */
      provider: typed(record),
      isDefault: record.id === defaultProviderId,
      test: tests[record.id],
    })),

    edit: (id: string, edit: Partial<Provider>) => {
      changeEdits((now): Edits<Provider> => ({ ...now, [id]: { ...now[id], ...edit } as Partial<Provider> }));
      forget(id);
    },
    /** Forgets what was typed into a card. */
    dropEdits: (id: string) => {
      changeEdits((now) => withoutAbsent({ ...now, [id]: undefined }));
      forget(id);
    },
    /** Changes the shown record, which the next save stores, and forgets what was typed into these fields. */
    changeRecord: (id: string, change: Partial<Provider>) => {
      changeChoices((now): Edits<Provider> => ({
        ...now,
        [id]: { ...now[id], ...change } as Partial<Provider>,
      }));
      const isKept = ([key]: [string, unknown]) => !(key in change);
      changeEdits((now) => {
        const kept = Object.entries(now[id] ?? {}).filter(isKept);
        return { ...now, [id]: Object.fromEntries(kept) as Partial<Provider> };
      });
      forget(id);
    },
    /** Saves the cards of these providers, and the default if it is among them. */
    save: (ids: string[]) =>
      enqueue(async () => {
        const sent = records.filter(({ id }) => ids.includes(id));
        const saved = sent.map((record) => toRecord(typed(record)));
        for (const record of saved) await stored(requests.save(record));
        if (ids.includes(defaultProviderId)) await stored(requests.setDefault(defaultProviderId));
        // What was changed or typed since the save began stays.
        showRecords((shown) => shown.map((record) => saved.find(({ id }) => id === record.id) ?? record));
        const withoutSaved = (before: Edits<Provider>) => (now: Edits<Provider>) =>
          Object.fromEntries(
            Object.entries(now).filter(([id, edit]) => !ids.includes(id) || edit !== before[id]),
          );
        changeEdits(withoutSaved(edits));
        changeChoices(withoutSaved(choices));
        showSaved(true);
      }).catch(reportUnsaved),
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
      for (const change of [changeEdits, changeChoices]) {
        change((now) => withoutAbsent({ ...now, [id]: undefined }));
      }
      if (id === defaultProviderId) showDefault('');
      enqueue(() => stored(requests.remove(id))).then(
        () => offerUndo(DELETED[getLanguage()], removed?.name ?? '', restore),
        (error) => {
          reportUnsaved(error);
          return reload();
        },
      );
    },
    /** Resolves with whether the new provider was stored. */
    add: (provider: Provider): Promise<boolean> =>
      enqueue(async () => {
        const record = toRecord(provider);
        await stored(requests.save(record));
        showRecords((shown) => [...shown, record]);
        return true;
      }).catch((error) => {
        reportUnsaved(error);
        return false;
      }),
    forgetTests: forgetAll,
  };
}

/** Waits for a write whose failure may also come as an answer; that one rejects, too. */
async function stored(answer: Promise<EditOutcome>): Promise<void> {
  const { success, message } = await answer;
  if (!success) throw new Error(message);
}
