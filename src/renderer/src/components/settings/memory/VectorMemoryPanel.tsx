/*
 * Shows the memory settings in three sections: the switch with its embedding model, the
 * consolidation stages, and two maintenance jobs. Settings come from `useMemorySettings`, and each
 * control hands it just the part that changes. Saves and jobs share one message line at the
 * bottom, where the newest message replaces the one before. Messages are kept as functions of the
 * language and turned into text at each render.
 */
import { Brain, Database, Sparkles } from 'lucide-react';
import { useState } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import type { Language, ModelConfig } from '../../../../../shared/types/settings';
import { useLanguage } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { canEnableMemorySystem, selectEmbeddingModels } from '../../memory/vector-memory-utils';
import { Button } from '../../ui/Button';
import { LoadFailure } from '../../ui/LoadFailure';
import { Section } from '../../ui/Section';
import { ToggleRow } from '../../ui/Toggle';
import { NumberField } from '../NumberField';
import { SettingRow } from '../SettingRow';
import { EmbeddingModelChoice } from './EmbeddingModelChoice';
import { VM_TEXT } from './memory-panel-texts';
import { useMemorySettings } from './useMemorySettings';

/** A message in the window's language, which may change while it stands there. */
type Say = (language: Language) => string;

interface VectorMemoryPanelProps {
  models: ModelConfig[];
}

/** Switches the memory and its consolidation on and off. */
export function VectorMemoryPanel({ models }: VectorMemoryPanelProps) {
  const language = useLanguage();
  const text = VM_TEXT[language];
  // The function is wrapped in an object because React would call a bare function passed to the
  // setter as an updater.
  const [message, setMessage] = useState<{ say: Say }>();
  // The first callback runs after each successful save and clears the line, so an old save failure
  // does not outlast a later success.
  const { settings, change, changeDream, hasFailed, reload } = useMemorySettings(
    () => setMessage(undefined),
    (error) => {
      // Keeps the error itself and words it when shown, so the description follows a change of
      // language too.
      setMessage({ say: (shown) => VM_TEXT[shown].saveFailed + describeFailure(error, shown) });
      reportUnsaved(error); // the message line may be out of sight
    },
  );
  const canEnable = canEnableMemorySystem(models);
  const offered = selectEmbeddingModels(models);

  // Stands before the check for `settings`, because after a failed load there may be none and the
  // loading text would stay. The hooks are above both returns, since their order must be the same
  // in each render.
  if (hasFailed) return <LoadFailure onRetry={() => void reload()} />;
  if (!settings) return <p className="text-sm text-muted-foreground">{text.loading}</p>;
  const { enabled, embeddingModelId, dream } = settings;
  // False for an empty id and also for a stored id whose model is no longer offered. In both cases
  // `switchOn` picks the first offered model.
  const hasModel = offered.some(({ id }) => id === embeddingModelId);
  /** Without a model, memories would be saved and never recalled. */
  const switchOn = () =>
    change({ enabled: true, ...(!hasModel && { embeddingModelId: offered[0]?.id ?? '' }) });
  // One row per stage. While the memory is off the switches are disabled but still show the stored
  // values, which are kept for when it is on again.
  const dreamStage = (stage: 'extract' | 'rem' | 'deep', label: string, hint: string) => (
    <SettingRow label={label} hint={hint}>
      <ToggleRow
        on={dream[stage].enabled}
        disabled={!enabled}
        onClick={() => changeDream(stage, { enabled: !dream[stage].enabled })}
      />
    </SettingRow>
  );

  return (
    <>
      <Section title={text.title} icon={<Brain />} description={text.desc}>
        <SettingRow label={text.enable} hint={text.enableHint}>
          <ToggleRow
            on={enabled}
            disabled={!canEnable}
            onClick={() => (enabled ? change({ enabled: false }) : switchOn())}
          />
        </SettingRow>
        {!canEnable && <p className="text-sm text-warning">{text.noEmbeddingModel}</p>}
        <EmbeddingModelChoice
          models={models}
          modelId={embeddingModelId}
          onChange={(modelId) => change({ embeddingModelId: modelId })}
        />
        {enabled && canEnable && !hasModel && <p className="text-sm text-warning">{text.nothingRecalled}</p>}
      </Section>

      <Section title={text.dreamTitle} icon={<Sparkles />} description={text.dreamDesc}>
        {dreamStage('extract', text.dreamExtract, text.dreamExtractHint)}
        <SettingRow label={text.dreamExtractMax} hint={text.dreamExtractMaxHint}>
          <NumberField
            className="w-24"
            value={dream.extract.maxEntriesPerRun}
            onChange={(entries) => changeDream('extract', { maxEntriesPerRun: Math.floor(entries) })}
          />
        </SettingRow>
        {dreamStage('rem', text.dreamRem, text.dreamRemHint)}
        {dreamStage('deep', text.dreamDeep, text.dreamDeepHint)}
      </Section>

      <Section title={text.maintainTitle} icon={<Database />} description={text.maintainDesc}>
        <div className="flex flex-wrap gap-2">
          <JobButton
            label={text.migrate}
            busyLabel={text.migrating}
            onResult={setMessage}
            run={async () => {
              const { migrated, error } = await window.api.memoryMigrateFromJson();
              // A failure may also arrive inside a fulfilled answer; a rejected call is handled in
              // `JobButton`.
              return (shown) =>
                error ? describeFailure(error, shown) : VM_TEXT[shown].migrateDone + migrated;
            }}
          />
          <JobButton
            label={text.reindex}
            busyLabel={text.reindexing}
            onResult={setMessage}
            run={async () => {
              // Both conditions are checked before the bridge is called. With neither met, the
              // model is named first, as switching the memory on would also choose one.
              if (!hasModel) return (shown) => VM_TEXT[shown].chooseModelFirst;
              if (!enabled) return (shown) => VM_TEXT[shown].enableFirst;
              const { embedded, total } = await window.api.memoryReindex();
              // The list is fetched just when something was left out. If that call fails,
              // `JobButton` reports its failure in place of the counts.
              const disabled = embedded < total ? await countDisabled() : 0;
              return (shown) => {
                const { reindexDone, areDisabled, notAnswered } = VM_TEXT[shown];
                const report = `${reindexDone}${embedded}/${total}${disabled > 0 ? areDisabled(disabled) : ''}`;
                // Disabled memories explain a part of the gap. With 2 of 3 embedded and 1
                // disabled, 2 + 1 is 3 and the report ends there; with 0 embedded, 0 + 1 is below
                // 3 and the hint about the model is added.
                return embedded + disabled < total ? report + notAnswered : report;
              };
            }}
          />
        </div>
        {message && (
          <p role="status" className="text-sm wrap-anywhere text-muted-foreground">
            {message.say(language)}
          </p>
        )}
      </Section>
    </>
  );
}

/** Disabled memories are not indexed. */
const countDisabled = async (): Promise<number> =>
  (await window.api.memoryList()).filter(({ enabled }) => !enabled).length;

interface JobButtonProps {
  label: string;
  busyLabel: string;
  /** Answers what to tell the person. */
  run: () => Promise<Say>;
  /**
   * Called with undefined when a run starts, then with the outcome.
   */
  onResult: (message: { say: Say } | undefined) => void;
}

/**
 * Runs one job and hands its outcome to the panel. Each button has its own running state, so one
 * job does not block the other; if both run, the message of the one that ends last remains.
 */
function JobButton({ label, busyLabel, run, onResult }: JobButtonProps) {
  const [isRunning, setIsRunning] = useState(false);
  const start = async () => {
    // Removes the earlier message, which could otherwise be taken for the result of this run.
    onResult(undefined);
    setIsRunning(true);
    // A failure becomes a message like any other, so the two lines after it run in both cases and
    // the button does not stay busy.
    const say = await run().catch(
      (error: unknown): Say =>
        (shown) =>
          describeFailure(error, shown),
    );
    onResult({ say });
    setIsRunning(false);
  };
  return (
    <Button variant="outline" size="sm" busy={isRunning} onClick={() => void start()}>
      {isRunning ? busyLabel : label}
    </Button>
  );
}
