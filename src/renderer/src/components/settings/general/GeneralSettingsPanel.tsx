/*
 * Renders the general page of the settings as a stack of sections. The language, the vault path
 * and the inbox path belong to the parent: they come in as props and go back through callbacks, so
 * a change shows only once the parent passes the new value down. The bash and subagent switches
 * bypass the parent and are read and stored through window.api. The Langfuse and auto-archive
 * sections take no props at all.
 */
import { Bot, Folder, Globe, RotateCcw, Shield, Zap } from 'lucide-react';

import type { Language } from '../../../../../shared/types/settings';
import { useStoredSwitch } from '../../../hooks/useStoredSwitch';
import { useLanguage } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { FolderCombobox } from '../../ui/FolderCombobox';
import { Input } from '../../ui/Input';
import { FormRow, Section } from '../../ui/Section';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { SETTINGS_TEXT } from '../settings-text';
import { AutoArchiveSettings } from './AutoArchiveSettings';
import { LangfuseSettings } from './LangfuseSettings';

interface GeneralSettingsPanelProps {
  vaultPath: string;
  /**
   * Whatever this resolves to is discarded; the new path is seen only when vaultPath arrives with
   * another value.
   */
  onChangeVault: () => Promise<unknown>;
  inboxPath: string;
  /**
   * Receives each change of the combobox. The save callback below takes no argument, so the parent
   * has to hold the latest path itself by the time Save is pressed.
   */
  onInboxPathChange: (path: string) => void;
  onSaveInboxPath: () => Promise<void>;
  vaultFolders: string[];
  onLanguageChange: (language: Language) => void;
  /**
   * When this is left out, the whole wizard section is left out, not just its button.
   */
  onStartOnboarding?: () => void;
}

/**
 * Keeps three states apart: true gives 'on', false gives 'off', and undefined stays undefined, so
 * a value that is not known is not presented as 'off'.
 */
const asOption = (isOn: boolean | undefined) => (isOn === undefined ? undefined : isOn ? 'on' : 'off');

export function GeneralSettingsPanel({
  vaultPath,
  onChangeVault,
  inboxPath,
  onInboxPathChange,
  onSaveInboxPath,
  vaultFolders,
  onLanguageChange,
  onStartOnboarding,
}: GeneralSettingsPanelProps) {
  // The code itself is needed here, not only the texts, because it is also the selected value of
  // the language control.
  const language = useLanguage();
  const text = SETTINGS_TEXT[language];
  // These are handed on as plain functions, so they are called without window.api as their this.
  const { getBashYoloMode, setBashYoloMode, getSubagentEnabled, setSubagentEnabled } = window.api;
  // The getter and the setter have to belong to the same setting, or the switch would show one
  // setting and store another.
  const [isYolo, changeYolo] = useStoredSwitch(getBashYoloMode, setBashYoloMode);
  const [hasSubagents, changeSubagents] = useStoredSwitch(getSubagentEnabled, setSubagentEnabled);

  // In the two on/off controls the 'on' option has to stay last: their className colours the last
  // child while it is pressed, so an option added after it would take the colour over. The
  // handlers turn the option back into a boolean with option === 'on'.
  return (
    <>
      <Section title={text.languageLabel} icon={<Globe />}>
        <FormRow label={text.languageLabel}>
          <SegmentedControl
            value={language}
            options={[
              { value: 'en', label: text.langEn, icon: <Globe /> },
              { value: 'zh', label: text.langZh, icon: <Globe /> },
            ]}
            onChange={onLanguageChange}
          />
        </FormRow>
      </Section>

      <Section title={text.vaultTitle} icon={<Folder />} description={text.vaultDesc}>
        <FormRow label={text.vaultPath}>
          <div className="flex gap-2">
            <Input readOnly value={vaultPath} className="font-mono" />
            <Button variant="outline" onClick={() => void onChangeVault()}>
              {text.change}
            </Button>
          </div>
        </FormRow>
        <FormRow label={text.inboxPath} description={text.inboxDesc}>
          <div className="flex items-start gap-2">
            <FolderCombobox
              className="flex-1"
              label={text.inboxPath}
              value={inboxPath}
              onChange={onInboxPathChange}
              folders={vaultFolders}
              hintText={text.inboxHint}
            />
            <Button onClick={() => void onSaveInboxPath()}>{text.save}</Button>
          </div>
        </FormRow>
      </Section>

      <Section title={text.securityTitle} icon={<Shield />} description={text.securityDesc}>
        <FormRow label={text.bashYoloLabel} description={text.bashYoloDesc}>
          <SegmentedControl
            value={asOption(isYolo)}
            options={[
              { value: 'off', label: text.safe, icon: <Shield className="text-success" /> },
              { value: 'on', label: text.yolo, icon: <Zap className="text-warning" /> },
            ]}
            onChange={(option) => changeYolo(option === 'on')}
            className="[&>:last-child[aria-pressed=true]]:text-warning"
          />
        </FormRow>
      </Section>

      <Section title={text.subagentTitle} icon={<Bot />} description={text.subagentDesc}>
        <FormRow label={text.subagentLabel} description={text.subagentHint}>
          <SegmentedControl
            value={asOption(hasSubagents)}
            options={[
              { value: 'off', label: text.subagentOff, icon: <Shield /> },
              { value: 'on', label: text.subagentOn, icon: <Bot /> },
            ]}
            onChange={(option) => changeSubagents(option === 'on')}
            className="[&>:last-child[aria-pressed=true]]:text-primary"
          />
        </FormRow>
      </Section>

      <LangfuseSettings />
      <AutoArchiveSettings />

      {onStartOnboarding && (
        <Section title={text.wizardTitle} icon={<RotateCcw />}>
          <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
            <p className="min-w-0 flex-[1_1_16rem] text-sm text-muted-foreground">{text.wizardDesc}</p>
            <Button variant="outline" onClick={onStartOnboarding}>
              <RotateCcw />
              {text.wizardRun}
            </Button>
          </div>
        </Section>
      )}
    </>
  );
}
