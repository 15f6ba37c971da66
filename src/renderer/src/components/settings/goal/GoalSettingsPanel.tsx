import { Target } from 'lucide-react';

import { DEFAULT_GOAL_SETTINGS } from '../../../../../shared/default-settings';
import { useText } from '../../../lib/language';
import { useModelLists } from '../../../services/model-lists';
import { Select } from '../../ui/Input';
import { LoadFailure } from '../../ui/LoadFailure';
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
    const value = settings?.[key];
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
              <JudgeSelect
                modelName={settings.judgeModelId}
                noneLabel={text.primaryModel}
                onChange={(judgeModelId) => change({ judgeModelId: judgeModelId || undefined })}
              />
            </SettingRow>
          )}
        </>
      )}
      {isSaved && <SavedNotice>{text.saved}</SavedNotice>}
    </Section>
  );
}

interface JudgeSelectProps {
  /** The endpoint's name of the model; undefined for the chat's own model. */
  modelName: string | undefined;
  noneLabel: string;
  onChange: (modelName: string) => void;
}

function JudgeSelect({ modelName = '', noneLabel, onChange }: JudgeSelectProps) {
  const models = useModelLists((lists) => lists.models).filter(({ kind }) => kind !== 'embedding');
  const isListed = !modelName || models.some(({ modelId }) => modelId === modelName);
  return (
    <Select className="w-64" value={modelName} onChange={({ target }) => onChange(target.value)}>
      <option value="">{noneLabel}</option>
      {!isListed && <option value={modelName}>{modelName}</option>}
      {models.map(({ id, modelId, name }) => (
        <option key={id} value={modelId}>
          {name} ({modelId})
        </option>
      ))}
    </Select>
  );
}
