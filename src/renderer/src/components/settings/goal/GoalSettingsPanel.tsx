/*
 * Shows the settings of goal mode and passes each edit as a partial change to useGoalSettings,
 * which merges, shows and saves it. Rows appear only once the settings are loaded, and a failed
 * load offers a retry. Budgets use 0 for unlimited, and the judge is stored as a model id with a
 * provider id, which JudgeSelect translates to and from the single id of an option.
 */
import { Target } from 'lucide-react';

import { DEFAULT_GOAL_SETTINGS } from '../../../../../shared/default-settings';
import type { GoalSettings } from '../../../../../shared/types/settings';
import { useText } from '../../../lib/language';
import { useModelLists } from '../../../services/model-lists';
import { Select } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
import { ModelOptions } from '../../ui/ModelOptions';
import { Section } from '../../ui/Section';
import { Toggle } from '../../ui/Toggle';
import { NumberField } from '../NumberField';
import { SavedNotice } from '../SavedNotice';
import { SettingRow } from '../SettingRow';
import { GOAL_TEXT } from '../texts/goal';
import { useGoalSettings } from './useGoalSettings';

export function GoalSettingsPanel() {
  const text = useText(GOAL_TEXT);
  const { settings, change, isSaved, hasFailed, reload } = useGoalSettings();

  /** A budget field with the switch that makes it unlimited, which is stored as 0. */
  const budget = (key: 'defaultTurnBudget' | 'defaultTokenBudget', label: string, step: number) => {
    // Undefined as long as nothing is loaded, which is different from 0: only a real 0 disables
    // the field and turns the switch on.
    const value = settings?.[key];
    // The switch keeps no memory of the typed number. A budget of 30 becomes 0 when switched to
    // unlimited, and the default when switched back.
    return (
      <>
        <NumberField
          step={step}
          className="w-28"
          disabled={value === 0}
          value={value}
          onChange={(typed) => change({ [key]: typed })}
        />
        <Toggle
          aria-label={`${label}: ${text.unlimited}`}
          on={value === 0}
          onClick={() => change({ [key]: value === 0 ? DEFAULT_GOAL_SETTINGS[key] : 0 })}
        />
        <span className="text-xs text-muted-foreground">{text.unlimited}</span>
      </>
    );
  };

  // The judge's model row is hidden while the judge is off, but its choice survives, because the
  // switch changes judgeEnabled alone.
  return (
    <Section title={text.title} icon={<Target />} description={text.description}>
      {hasFailed && <LoadFailure onRetry={() => void reload()} />}
      {settings && (
        <>
          <SettingRow label={text.enable} hint={text.enableDesc}>
            <Toggle on={settings.enabled} onClick={() => change({ enabled: !settings.enabled })} />
          </SettingRow>
          <SettingRow label={text.turns} hint={text.turnsDesc}>
            {budget('defaultTurnBudget', text.turns, 1)}
          </SettingRow>
          <SettingRow label={text.tokens} hint={text.tokensDesc}>
            {budget('defaultTokenBudget', text.tokens, 10_000)}
          </SettingRow>
          <SettingRow label={text.judge} hint={text.judgeDesc}>
            <Toggle
              on={settings.judgeEnabled}
              onClick={() => change({ judgeEnabled: !settings.judgeEnabled })}
            />
          </SettingRow>
          {settings.judgeEnabled && (
            <SettingRow label={text.judgeModel} hint={text.judgeModelDesc}>
              <JudgeSelect {...settings} noneLabel={text.sameModel} onChange={change} />
            </SettingRow>
          )}
        </>
      )}
      {isSaved && <SavedNotice>{text.saved}</SavedNotice>}
    </Section>
  );
}

interface JudgeSelectProps extends Pick<GoalSettings, 'judgeModelId' | 'judgeProviderId'> {
  noneLabel: string;
  /**
   * Both fields travel together, so a new model is never stored with the provider of the one
   * before. Undefined in both clears the choice.
   */
  onChange: (choice: Pick<GoalSettings, 'judgeModelId' | 'judgeProviderId'>) => void;
}

/**
 * Lists the models that can judge and finds the one that the stored pair of ids means, even when
 * the provider is absent or the model is not in the list.
 */
function JudgeSelect({ judgeModelId = '', judgeProviderId, noneLabel, onChange }: JudgeSelectProps) {
  // The selector returns the store's own array and the filter runs afterwards; inside the selector
  // it would make a new array on each run.
  const models = useModelLists((lists) => lists.models).filter(({ kind }) => kind !== 'embedding');
  const known = models.filter(({ modelId }) => modelId === judgeModelId);
  // A single match is taken whatever provider is stored, which covers choices without one. With
  // several matches the provider decides, and if none fits, chosen is undefined.
  const chosen = known.length === 1 ? known[0] : known.find((one) => one.providerId === judgeProviderId);
  // The empty value of the first option finds no model, so both ids become undefined and the
  // conversation's model is used.
  const choose = (id: string) => {
    const model = models.find((one) => one.id === id);
    onChange({ judgeModelId: model?.modelId, judgeProviderId: model?.providerId });
  };
  // A stored model that cannot be resolved gets an option of its own with its bare id, so the
  // select has something to match. For 'small' with no match, both value and extra option are
  // 'small'; with nothing stored, value is '' and the first option shows.
  return (
    <Select
      className="w-64"
      value={chosen?.id ?? judgeModelId}
      onChange={({ target }) => choose(target.value)}
    >
      <option value="">{noneLabel}</option>
      {!chosen && judgeModelId && <option value={judgeModelId}>{judgeModelId}</option>}
      <ModelOptions models={models} />
    </Select>
  );
}
